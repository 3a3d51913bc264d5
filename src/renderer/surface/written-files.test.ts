import { expect, test, vi } from 'vitest'
import { ReplacedTexts } from './written-files.ts'

const never = () => expect.unreachable()

const FIRST = 'The plan.\n\nGo by train.\n\nTake one two three.\n'
const SECOND = FIRST.replace('train.', 'train to th')
const THIRD = FIRST.replace('train.', 'train to the sea and on to th')

test.each<[string, string, string]>([
  ['adds to a text before the last saves', FIRST.replace('plan', 'whole plan'), FIRST],
  ['adds to one that broke off in the same place', SECOND.replace('plan', 'whole plan'), SECOND],
  ['takes out another line', THIRD.replace('Take one two three.\n', ''), THIRD],
  ['takes out what was just written, and adds something', `${FIRST}More.\n`, FIRST],
  ['writes between new words', THIRD.replace('to the sea and on', 'now to the sea now and on now'), THIRD],
  [
    'goes on in a line and takes out a new one',
    THIRD.replace('on to th', 'on to th end').replace('Take one two three.\n', ''),
    THIRD,
  ],
  [
    'puts another version beside a line',
    THIRD.replace('Take', '<<<<<<< HEAD\nTake').replace('three.\n', 'three.\n=======\nTake one two.\n'),
    THIRD,
  ],
])('who %s has read the text that it was made from', (_, text, expected) => {
  const replaced = new ReplacedTexts(never)
  for (const stored of [FIRST, SECOND]) replaced.add({ text: stored })
  expect(replaced.baseOf(text, { text: THIRD }, true)).toBe(expected)
})

test.each([
  [
    'who takes out an item has not read the one that has moved its number on',
    ['1. one\n2. two three four\n3. old\n4. last\n', '1. one\n2. new\n3. two three four\n4. old\n5. last\n'],
    '1. one\n2. two three four\n4. last\n',
    0,
  ],
  [
    'who goes on in a text that was written in another way since has read that',
    ['* one\n* two three\n', '* one\n* two three more\n', '- one\n- two three\n'],
    '- one\n- two three\n\nlast\n',
    2,
  ],
  [
    'who writes items that have just been added with other marks has read them',
    ['The plan.\n', 'The plan.\n\n- one\n- two\n'],
    'The plan.\n\n* one\n* two\n',
    1,
  ],
])('%s', (_, texts, theirs, read) => {
  const replaced = new ReplacedTexts(never)
  for (const text of texts.slice(0, -1)) replaced.add({ text })
  expect(replaced.baseOf(theirs, { text: texts.at(-1)! }, true)).toBe(texts[read])
})

const tableOf = (rows: Record<string, string>) =>
  JSON.stringify({ rows: Object.entries(rows).map(([id, stage]) => ({ cells: stage ? { stage } : {}, id })) })

test.each([
  ['adds a row', { a: 'Open', b: '', c: 'Done', d: 'New' }],
  ['sets a cell to what another one was set to', { a: 'Open', b: '', c: 'Late' }],
  ['moves a row', { c: 'Done', a: 'Open', b: '' }],
])('who %s has not read the cell that was written since', (_, theirs) => {
  const replaced = new ReplacedTexts(never)
  const before = tableOf({ a: 'Open', b: '', c: 'Done' })
  replaced.add({ text: before })
  replaced.add({ text: tableOf({ a: 'Open', b: 'Late', c: 'Done' }) })
  const newest = { text: tableOf({ a: 'Late', b: 'Late', c: 'Done' }) }
  const written = JSON.stringify(JSON.parse(tableOf(theirs)), null, 2)
  expect(replaced.baseOf(written, newest, true)).toBe(before)
})

const LINE = 'Take one two three four five six.\n\n'

test.each([
  ['the newest text', 'The plan.\n\nMine is this.\n', 'The plan.\n\nMine is this.\n'],
  ['one from before that', 'The plan.\n\nMine\n', 'the first text without that line'],
])(
  'who puts a line elsewhere that others had cut out, having read %s, puts it there anew',
  (_, read, base) => {
    const merge = vi.fn(() => 'the first text without that line')
    const replaced = new ReplacedTexts(merge)
    const [first, second] = ['Mine', 'Mine is'].map(mine => `The plan.\n\n${LINE}${mine}\n`)
    const cut = 'The plan.\n\nMine is\n'
    replaced.add({ text: first! })
    expect(replaced.baseOf(cut, { text: second! }, true)).toBe(second)
    replaced.add({ madeFrom: second!, text: cut })
    const newest = { text: 'The plan.\n\nMine is this.\n' }
    expect(replaced.baseOf(LINE + read, newest, true)).toBe(base)
    expect(merge.mock.calls).toEqual(base === newest.text ? [] : [[second, first, cut]])
  },
)
