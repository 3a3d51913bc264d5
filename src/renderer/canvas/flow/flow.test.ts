/*
 * Checks joining, folding, gathered context and requests on a real tldraw editor, where only the
 * agent behind ipc is replaced. Each test gets an empty canvas of its own and fills it through
 * card. The tests of requests feed the agent's stream by hand with send and close, so they decide
 * what has arrived at the moment they look.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'

/**
 * vi.mock is moved above the imports, so its factory can only use what is hoisted along with it.
 */
const agent = vi.hoisted(() => ({
  getDriverStatuses: vi.fn(),
  materializeImageAttachments: vi.fn(),
  respondToToolCall: vi.fn(),
  stream: vi.fn(),
}))
vi.mock('../../base/ipc.ts', () => ({ ipc: { client: { agent } } }))

import {
  createShapeId,
  createTLStore,
  defaultBindingUtils,
  defaultShapeUtils,
  defaultTools,
  Editor,
  type TLShapeId,
} from 'tldraw'
import type { AgentRunEvent } from '../../../shared/agent-tools/agent-run.ts'
import { CANVAS_BINDING_UTILS } from '../bindings.ts'
import { ContextNodeShapeUtil } from './ContextNodeShapeUtil.tsx'
import { FlowEdgeShapeUtil } from './FlowEdgeShapeUtil.tsx'
import { FlowNodeShapeUtil } from './FlowNodeShapeUtil.tsx'
import { createFlowEdge, createPendingFlowNode, type FlowEdgeShape, newFlowNodeProps } from './flow-edges.ts'
import { endFlowHandleDrag } from './flow-handle-drag.ts'
import { type FlowNodeProps, type FlowNodeShape, foldedProps } from './flow-node.ts'
import { endFlowRuns, flowRunsOf } from './flow-runs.ts'
import { edgeEnds } from './overlay/flow-graph.ts'
import { runFlowNode } from './run-flow-node.ts'
import { collectUpstreamContext } from './upstream-context.ts'

let editor: Editor
/**
 * The same name gives the same id each time, so the tests find a shape again by its name.
 */
const id = createShapeId

beforeEach(() => {
  // The store and the editor get the same lists, so that the store's schema knows the records
  // which the editor makes.
  const shapeUtils = [...defaultShapeUtils, ContextNodeShapeUtil, FlowEdgeShapeUtil, FlowNodeShapeUtil]
  const bindingUtils = [
    ...defaultBindingUtils.filter(({ type }) => type !== 'arrow'),
    ...CANVAS_BINDING_UTILS,
  ]
  editor = new Editor({
    bindingUtils,
    getContainer: () => document.body,
    shapeUtils,
    store: createTLStore({ bindingUtils, shapeUtils }),
    tools: defaultTools,
  })
  editor.setCurrentTool('select')
})
afterEach(() => editor.dispose())

/**
 * With no y given, cards lie at 0. One at x 0 is 300 by 300 and has its right handle at 300, 150.
 * It is read back from the editor, as createShape doesn't return the shape.
 */
function card(name: string, x: number, props: Partial<FlowNodeProps> = {}): FlowNodeShape {
  editor.createShape({
    id: id(name),
    props: { ...newFlowNodeProps('prompt'), ...props },
    type: 'flow-node',
    x,
  })
  return editor.getShape<FlowNodeShape>(id(name))!
}
const propsOf = (name: string) => editor.getShape<FlowNodeShape>(id(name))!.props
const edges = () =>
  editor.getCurrentPageShapes().filter((shape): shape is FlowEdgeShape => shape.type === 'flow-edge')

describe('cards are joined', () => {
  // The second card reaches from 400 to 700 with its middle at 550, so the two places lie in
  // different halves.
  it.each([
    ['left', 420],
    ['right', 680],
  ])('entering at the %s half that the connection is let go over', (side, x) => {
    const first = card('a', 0)
    const second = card('b', 400)
    // What a drag would have noted. The card lies at 0, 0, so its own space and the page have the
    // same numbers.
    editor.updateShape({ ...first, props: { connectionHandle: 'right', connectionX: x, connectionY: 150 } })
    endFlowHandleDrag(editor, editor.getShape<FlowNodeShape>(first.id)!)
    expect(edges()[0]!.props).toMatchObject({ source: first.id, target: second.id, targetHandle: side })
    expect(editor.getSelectedShapeIds()).toEqual([second.id])
    expect(propsOf('a').connectionHandle).toBeUndefined()
  })

  it('to a new one in one step, which undo takes back without asking again', () => {
    const first = card('a', 0)
    editor.updateShape({ ...first, props: { connectionHandle: 'right', connectionX: 700, connectionY: 150 } })
    // Undo returns to here. The pending place noted next stays out of the history, so it makes no
    // step of its own.
    editor.markHistoryStoppingPoint('dragging handle')
    endFlowHandleDrag(editor, editor.getShape<FlowNodeShape>(first.id)!)
    expect(propsOf('a')).toMatchObject({ pendingNodeHandle: 'right', pendingNodeX: 700, pendingNodeY: 150 })
    createPendingFlowNode('prompt', first, undefined, editor, { x: 700, y: 150 }, 'right')
    // Half the card's size is taken off the point: 700 − 150 and 150 − 150.
    expect(editor.getOnlySelectedShape()).toMatchObject({ x: 550, y: 0 })
    editor.undo()
    // Only the first card is left, so the new card and its edge went in a single undo.
    expect(editor.getCurrentPageShapes()).toHaveLength(1)
  })

  it('and lose their edge with either of them, until undo brings both back', () => {
    createFlowEdge(editor, card('a', 0), card('b', 400))
    // Keeps the making of the cards and their edge out of the step that is undone below.
    editor.markHistoryStoppingPoint('delete')
    editor.deleteShape(id('b'))
    expect(edges()).toEqual([])
    editor.undo()
    // The ends are the first card's right handle and the second one's left.
    expect(edgeEnds(editor, edges()[0]!.id)).toMatchObject({
      source: { point: { x: 300, y: 150 } },
      target: { point: { x: 400, y: 150 } },
    })
    // The other way round, deleting an edge leaves both its cards.
    editor.deleteShape(edges()[0]!.id)
    expect(editor.getCurrentPageShapes()).toHaveLength(2)
  })

  it('also as copies, which are joined with each other', () => {
    // Copies get new ids, so the labels tell which end is which, and the offset of 500 tells
    // copies from originals.
    createFlowEdge(editor, card('a', 0, { label: 'A' }), card('b', 400, { label: 'B' }))
    editor.selectAll().duplicateShapes(editor.getSelectedShapeIds(), { x: 0, y: 500 })
    const [, copy] = edges()
    const ends = [copy!.props.source, copy!.props.target].map(end => editor.getShape(end as TLShapeId)!)
    expect(ends.map(end => [(end as FlowNodeShape).props.label, end.y])).toEqual([
      ['A', 500],
      ['B', 500],
    ])
  })

  it('far away without a line reaching back to where edges are stored', () => {
    createFlowEdge(editor, card('a', 10_000), card('b', 10_400))
    // From 10 000 to 10 400 + 300 makes 700. The edge is stored at 0, 0, and if it counted, the
    // bounds would begin there.
    expect(editor.getCurrentPageBounds()).toMatchObject({ x: 10_000, w: 700, y: 0, h: 300 })
  })
})

it('a card folds to its head, and unfolds to what it was', () => {
  // The folded props come last and replace the height of 420, which is kept as expandedHeight
  // because it exceeds the usual 300.
  const folded = {
    ...newFlowNodeProps('prompt'),
    h: 420,
    ...foldedProps({ ...newFlowNodeProps('prompt'), h: 420 }),
  }
  expect(folded).toMatchObject({ collapsed: true, expandedHeight: 420, h: 56 })
  expect(foldedProps(folded)).toMatchObject({ collapsed: false, h: 420 })
})

it('a card is given what leads to it, as far as there is room', () => {
  const target = card('target', 900)
  createFlowEdge(editor, card('first', 0, { outputText: 'a'.repeat(11_000) }), target)
  createFlowEdge(editor, card('second', 0, { outputText: 'b'.repeat(5000) }), target)
  createFlowEdge(editor, card('third', 0, { outputText: 'c' }), target)
  createFlowEdge(editor, card('file', 0, { contentType: 'file', fileKind: 'image' }), target)
  const texts = collectUpstreamContext(target, editor).map(({ text }) => text)
  // 11 000 letters leave 1000 of 12 000: 998 of the second text, a line break and the ellipsis.
  // The two cards after it give nothing.
  expect(texts).toEqual(['a'.repeat(11_000), `${'b'.repeat(998)}\n…`])
})

it('a container gives what lies in it', () => {
  const target = card('target', 900)
  editor.createShape({ id: id('box'), type: 'context-node' })
  // The note belongs to the container as its child in the tree of shapes, which is what
  // reparenting sets.
  editor.reparentShapes([card('note', 0, { label: 'Buy  milk' }).id], id('box'))
  createFlowEdge(editor, editor.getShape(id('box'))!, target)
  const [entry] = collectUpstreamContext(target, editor)
  expect(entry).toMatchObject({ label: 'Context', nodeId: id('box'), outputType: 'text' })
  // The two spaces in the label arrive as one.
  expect(entry!.text).toContain(
    `Layer: Buy milk\nType: flow-node\nID: ${id('note')}\nSize: 300 × 300\nContent: Buy milk`,
  )
})

describe('a request', () => {
  // Both are set only when the stream is opened, so a test has to await started before it calls
  // either.
  let send: (event: AgentRunEvent) => void
  let close: () => void

  beforeEach(() => {
    // The reset also forgets earlier calls; otherwise started would be content with the one of the
    // test before.
    agent.stream.mockReset().mockImplementation(async () => {
      const events: AgentRunEvent[] = []
      let wake = () => {}
      let isOver = false
      send = event => {
        events.push(event)
        wake()
      }
      close = () => {
        isOver = true
        wake()
      }
      return (async function* () {
        while (true) {
          // What was sent is handed out before the end is looked at, so events sent just before
          // close still arrive.
          while (events.length > 0) yield events.shift()!
          if (isOver) return
          // Nothing is awaited between finding the list empty and setting wake, so no event can
          // slip in unnoticed.
          await new Promise<void>(resolve => (wake = resolve))
        }
      })()
    })
  })
  const started = () => vi.waitFor(() => expect(agent.stream).toHaveBeenCalled())

  it('writes its answer in one step, whatever is drawn and undone meanwhile', async () => {
    const node = card('a', 0)
    const run = runFlowNode(editor, node, 'Name colours')
    await started()
    expect(agent.stream.mock.calls[0]![0].messages[0].content).toContain(
      '<upstream_context>\n[]\n</upstream_context>',
    )
    send({ type: 'text-delta', text: 'Red' })
    // FlowRun draws after a delay of 50 ms, so the text has to be waited for. The shape itself is
    // still unwritten then.
    await vi.waitFor(() => expect(flowRunsOf(editor).running.get().get(node.id)!.text.get()).toBe('Red'))
    expect(propsOf('a').outputText).toBe('')

    // A step of the user's own in the middle of the run: undoing it takes the second card away and
    // must not disturb the answer.
    editor.markHistoryStoppingPoint('draw')
    card('b', 500)
    editor.undo()
    send({ type: 'text-delta', text: ', blue' })
    close()
    await run
    expect(propsOf('a')).toMatchObject({ label: 'Name colours', outputText: 'Red, blue', running: false })
    expect(flowRunsOf(editor).isRunning(node.id)).toBe(false)
    // Label and answer were written together, so one undo takes back both.
    editor.undo()
    expect(propsOf('a')).toMatchObject({ label: 'Text', outputText: '' })
  })

  // Each row has the expected message, the event sent and the card's props. An answer of mere
  // white space counts as none, and a tab id makes the card expect a component tree.
  it.each<[string, AgentRunEvent | undefined, Partial<FlowNodeProps>]>([
    ['No credit left.', { type: 'error', errorText: 'No credit left.' }, {}],
    ['The Agent did not return a text result.', { type: 'text-delta', text: ' \n' }, {}],
    [
      'Component generation result is not valid component tree JSON.',
      { type: 'text-delta', text: '{"type":"Button","props":{"onClick":1}}' },
      { componentRawOutput: '{"type":"Button","props":{"onClick":1}}', designSystemTabId: 'x' },
    ],
  ])('that fails says why, and keeps the last answer: %s', async (message, event, props) => {
    // The raw output is what the card should hold afterwards, so it is taken out of the props that
    // the card starts with.
    const { componentRawOutput = '', ...own } = props
    const node = card('a', 0, { outputText: 'Before', ...own })
    const run = runFlowNode(editor, node, 'Again')
    await started()
    if (event) send(event)
    close()
    await run
    expect(propsOf('a')).toMatchObject({ componentError: message, componentRawOutput, outputText: 'Before' })
  })

  it('with nine pictures is not sent', async () => {
    const imagePaths = Array.from({ length: 9 }, (_, index) => `/p/${index}.png`)
    // There is no stream to wait for or to close: the run is refused before the agent is asked.
    await runFlowNode(editor, card('a', 0), 'Look', { imagePaths })
    expect(propsOf('a').componentError).toBe('A Flow Node run can include at most 8 image attachments.')
    expect(agent.stream).not.toHaveBeenCalled()
  })

  it('ends with its canvas', async () => {
    const run = runFlowNode(editor, card('a', 0), 'Never')
    await started()
    const { signal } = agent.stream.mock.calls[0]![1]
    endFlowRuns(editor)
    expect(signal.aborted).toBe(true)
    // The stream made above doesn't heed the signal, so it is closed by hand to let the run
    // finish.
    close()
    await run
    // An aborted run leaves no error on its card.
    expect(propsOf('a').componentError).toBe('')
  })
})
