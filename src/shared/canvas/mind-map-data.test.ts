/*
 * Goes from reading a map's topics as lines, through repairing maps of doubtful shape, to putting
 * a typed topic back into a map. The line form from `mindMapTopics` also serves to check the last
 * step, since it shows both the text and the place of a topic.
 */
import { expect, test } from 'vitest'
import { mindMapTopics, readableMindMap, withTypedTopic } from './mind-map-data.ts'

const node = (id: string, ...children: object[]) => ({ children, id, topic: id })
const map = { direction: 1, nodeData: node('root', node('a', node('a1')), node('b')) }

test('reads its topics in the order in which they are seen', () => {
  expect(mindMapTopics(map)).toBe('root\na\na1\nb')
  expect(mindMapTopics({ nodeData: { children: 'none', topic: 7 } })).toBe('')
})

test('whoever wrote a map, the kit gets texts, an ID for each topic, and no markup', () => {
  const written = {
    arrows: [{ from: 'a', id: 'w', to: 'b' }, null],
    nodeData: {
      children: [{ id: 'a', topic: 3 }, 'no topic', { dangerouslySetInnerHTML: '<img>', id: 'a' }],
      image: { url: 'data:,' },
      topic: 'root',
    },
  }
  const { arrows, nodeData } = readableMindMap(written)!
  expect(nodeData).toMatchObject({ image: { url: 'data:,' }, topic: 'root' })
  // The bare string is dropped, the number becomes text, and the markup member is gone, which
  // `toEqual` would otherwise report.
  expect(nodeData.children).toEqual([
    { children: [], id: 'a', topic: '3' },
    { children: [], id: expect.any(String), topic: '' },
  ])
  // The root had no ID and two children shared `a`, yet all three must differ.
  expect(new Set([nodeData, ...nodeData.children].map(({ id }) => id)).size).toBe(3)
  expect(arrows).toEqual([{ from: 'a', id: 'w', label: '', to: 'b' }])
})

/**
 * `chain(3)` is three topics, each below the last. The 300 levels used below are refused as a
 * whole, not cut short.
 */
const chain = (levels: number): object => ({ children: levels > 1 ? [chain(levels - 1)] : [], topic: 'a' })

test.each([
  ['nothing', undefined],
  ['a list', []],
  ['a map without a root', {}],
  ['a root without topics', { nodeData: 'root' }],
  ['a chain without an end', { nodeData: chain(300) }],
])('%s is no map', (_name, data) => {
  expect(readableMindMap(data)).toBeUndefined()
})

test.each([
  ['where it stands', { id: 'a1', parentId: 'a', topic: 'typed' }, 'root\na\ntyped\nb'],
  ['below its parent again', { id: 'new', parentId: 'a', topic: 'typed' }, 'root\na\na1\ntyped\nb'],
  [
    'below the root when its parent is gone',
    { id: 'new', parentId: 'gone', topic: 'typed' },
    'root\na\na1\nb\ntyped',
  ],
  ['nowhere when another root has come', { id: 'old root', topic: 'typed' }, 'root\na\na1\nb'],
])('what was typed goes %s', (_place, typed, topics) => {
  expect(mindMapTopics(withTypedTopic(map, typed))).toBe(topics)
  // The map passed in must stay as it was; the other rows share it too.
  expect(mindMapTopics(map)).toBe('root\na\na1\nb')
})
