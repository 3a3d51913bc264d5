/*
 * Runs a StoredMap against a real editor, with plain variables in place of the kit, to see how its
 * undo and redo get along with those of the canvas. An edit changes what is shown and writes it to
 * the shape; a change of the shape comes back through `adopt`, which may call `show`. The tests
 * mix own edits, steps on the canvas, changes from outside and unfinished typing, and compare the
 * screen with the shape after them.
 */
import {
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  defaultTools,
  Editor,
  react,
} from 'tldraw'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { mindMapTopics, type TypedTopic } from '../../../shared/canvas/mind-map-data.ts'
import { endStepIn } from '../canvas-steps.ts'
import { takeBackOwnChanges } from '../own-steps.ts'
import { MindMapShapeUtil } from './MindMapShapeUtil.tsx'
import { type MindMapData, StoredMap } from './stored-map.ts'

const id = createShapeId('map')
/**
 * The name serves as the id, too, so the same name in two maps is the same topic.
 */
const mapOf = (...topics: string[]) => ({
  nodeData: {
    children: topics.map(topic => ({ children: [], id: topic, topic })),
    id: 'root',
    topic: 'Plan',
  },
})

let editor: Editor
let shown: MindMapData
/**
 * The text in an open topic editor, which `shown` does not have yet; undefined while nobody types.
 */
let typed: TypedTopic | undefined
let stored: StoredMap

const shapeOf = () => editor.getShape(id) as { props: { data: MindMapData }; x: number }
/**
 * Without the first line, only the names below the root are left: "a b" for `mapOf('a', 'b')`.
 */
const topics = (data: unknown) => mindMapTopics(data).split('\n').slice(1).join(' ')
/** What is on the screen and what is stored, which always agree. */
const both = () => {
  expect(topics(shapeOf().props.data)).toBe(topics(shown))
  return topics(shown)
}
/**
 * `shown` has to change first, for `write` gets the map through `read`.
 */
const edit = (...names: string[]) => {
  shown = mapOf(...names)
  stored.write()
}
/**
 * Ignored by the canvas's history, so it makes no undo step there; the extracted changes are
 * handed to `endStepIn` instead.
 */
const editFromOutside = (...names: string[]) => {
  const change = () => editor.updateShape({ id, props: { data: mapOf(...names) }, type: 'mind-elixir' })
  const changes = editor.store.extractingChanges(() => editor.run(change, { history: 'ignore' }))
  endStepIn(editor, changes)
}
/**
 * The mark makes the drawing a step of its own, apart from the edit before it.
 */
const drawElsewhere = () => {
  editor.markHistoryStoppingPoint('draw')
  editor.createShape({ type: 'geo' })
}

beforeEach(() => {
  const shapeUtils = [...defaultShapeUtils, MindMapShapeUtil]
  const options = { bindingUtils: defaultBindingUtils, shapeUtils }
  editor = new Editor({
    ...options,
    getContainer: () => document.body,
    store: createTLStore(options),
    tools: defaultTools,
  })
  takeBackOwnChanges(editor)
  editor.createShape({ id, props: { data: mapOf('a') }, type: 'mind-elixir' })
  shown = mapOf('a')
  typed = undefined
  const map = {
    editor,
    read: () => JSON.stringify(shown),
    shapeId: id,
    show: (data: MindMapData) => {
      shown = data
      stored.settle()
    },
    typed: () => typed,
  }
  stored = new StoredMap(map, shapeOf().props.data)
  stored.settle()
  // Runs at once and again after each change of the shape, as the map on the canvas does it.
  react('data', () => stored.adopt(shapeOf().props.data))
})
afterEach(() => editor.dispose())

test('undoes and redoes topics step by step, here and on the canvas alike', () => {
  edit('a', 'b')
  edit('a', 'b', 'c')
  stored.undo()
  expect(both()).toBe('a b')
  stored.undo()
  expect(both()).toBe('a')
  // Nothing is left to take back here, and the one redo after it still leads to "a b".
  stored.undo()
  stored.redo()
  expect(both()).toBe('a b')
  editor.undo()
  expect(both()).toBe('a')
  // A new edit drops what could be redone, so the redo below leaves "a d" alone.
  edit('a', 'd')
  stored.redo()
  expect(both()).toBe('a d')
})

test('goes back through what the canvas has undone and redone', () => {
  edit('a', 'b')
  edit('a', 'b', 'c')
  editor.undo()
  editor.undo()
  editor.redo()
  editor.redo()
  stored.undo()
  expect(both()).toBe('a b')
  // One step was taken back by the map and one by the canvas; two redos of the map bring back
  // both.
  editor.undo()
  stored.redo()
  stored.redo()
  expect(both()).toBe('a b c')
  drawElsewhere()
  stored.undo()
  // To the canvas, the map's undo is itself the latest step: taking it back returns c.
  editor.undo()
  expect(both()).toBe('a b c')
  stored.undo()
  stored.undo()
  expect(both()).toBe('a')
})

test('its own change comes first, whatever was drawn elsewhere since', () => {
  edit('a', 'b')
  drawElsewhere()
  stored.undo()
  expect(both()).toBe('a')
  // The map and the drawing: the undo has passed over the later drawing.
  expect(editor.getCurrentPageShapeIds().size).toBe(2)
  stored.undo()
  stored.redo()
  expect(both()).toBe('a b')
  drawElsewhere()
  editor.undo()
  editor.undo()
  expect(both()).toBe('a')
})

test('a move of the whole map is a step among the others', () => {
  edit('a', 'b')
  editor.markHistoryStoppingPoint('move')
  editor.updateShape({ id, type: 'mind-elixir', x: 100 })
  stored.undo()
  expect([shapeOf().x, both()]).toEqual([0, 'a b'])
  stored.undo()
  stored.redo()
  stored.redo()
  expect([shapeOf().x, both()]).toEqual([100, 'a b'])
})

// Only the topic of the own step goes. Putting back a whole earlier map would lose "agent", which
// came in between.
test('takes back its own changes beside what somebody else has written', () => {
  edit('a', 'b')
  editFromOutside('a', 'b', 'agent')
  edit('a', 'b', 'agent', 'c')
  stored.undo()
  expect(both()).toBe('a b agent')
  drawElsewhere()
  stored.undo()
  expect(both()).toBe('a agent')
  stored.redo()
  expect(both()).toBe('a b agent')
})

test('a new topic and what is typed in it are one step, however often the canvas is saved meanwhile', () => {
  edit('a', 'b')
  stored.beginTyping()
  edit('a', 'b', 'New Node')
  // The screen still says "New Node", but the shape gets "Co" from here.
  typed = { id: 'New Node', parentId: 'root', topic: 'Co' }
  stored.write()
  expect(topics(shapeOf().props.data)).toBe('a b Co')
  typed = { ...typed, topic: 'Costs' }
  stored.write()
  typed = undefined
  edit('a', 'b', 'Costs')
  stored.endTyping({ id: 'Costs', parentId: 'root', topic: 'Costs' })
  stored.undo()
  expect(both()).toBe('a b')
})

test('what comes from outside waits for the topic that is being typed, and both are there', () => {
  stored.beginTyping()
  edit('a', 'New Node')
  typed = { id: 'New Node', parentId: 'root', topic: 'Cos' }
  editFromOutside('a', 'agent')
  // The outside change is in the shape already, but showing it now would disturb the open editor.
  // The next write joins both.
  expect(topics(shown)).toBe('a New Node')
  stored.write()
  expect(topics(shapeOf().props.data)).toBe('a agent Cos')
  typed = undefined
  // No write comes before this: the final text given here replaces "Cos" on the screen and in the
  // shape.
  stored.endTyping({ id: 'New Node', parentId: 'root', topic: 'Costs' })
  expect(both()).toBe('a agent Costs')
  stored.undo()
  expect(both()).toBe('a agent')
})
