/*
 * Sorts each press in the map by what lies under it: text and buttons, a topic, a line, or empty
 * map. A press on a topic selects at once, and its release decides whether the toolbar or the text
 * opens. Buttons wait for the click, which goes to runTopicAction. One signal ends the listeners
 * on the container and also those that a running press has put on the window.
 */
import type { ArrowSvg, SummarySvg } from 'mind-elixir'
import { Box } from 'tldraw'
import { leaveEditedShape, moveEmbeddedShape } from '../content/index.ts'
import type { MindMap } from './mind-map.ts'
import type { Topic } from './mind-map-kit.ts'
import type { MindMapNodeAction } from './topic-actions.ts'
import { runTopicAction } from './topic-actions.ts'

/** What the pointer does in a map: it selects topics, draws a rectangle around some, and moves the map by its root. */

const DOUBLE_PRESS_MS = 350
/** Nearer to its start a press on empty map is a click. */
const MIND_MAP_BRUSH_THRESHOLD = 3

/**
 * A press on these is left to the browser, which places the caret or follows the link.
 */
const TEXT = '#input-box, .hyper-link[href]'
const CONTROL = '[data-mind-action]'

export function installTopicPresses(map: MindMap): () => void {
  const { container } = map.kit
  const listening = new AbortController()
  const { signal } = listening
  let lastPress = { id: '', time: 0 }

  const press = (event: PointerEvent) => {
    const { target } = event
    // Other buttons and further fingers are no presses here.
    if (event.button !== 0 || !event.isPrimary || !(target instanceof Element)) return
    if (map.isCoveredAt(event)) return
    // The map joins the other shapes that are selected, or leaves them.
    if (event.shiftKey && map.editor.getSelectedShapeIds().some(id => id !== map.shapeId)) return
    // Whoever listens on the page, such as an open menu, still hears of it.
    map.editor.markEventAsHandled(event)
    // Both are already marked as handled for the canvas. A button does its work in the click, and
    // text needs the caret that the browser sets.
    if (target.closest(TEXT) || target.closest(CONTROL)) return
    // Read before the text box is closed, since that can have the map drawn anew. From here on
    // only the id is passed along.
    const id = target.closest<Topic>('me-tpc')?.nodeObj.id
    map.writing.close()
    map.toolbarTopicId.set(undefined)
    selectMap(map)
    map.focus()
    if (id === undefined) {
      if (!pressLine(map, event, target)) brush(map, event, signal)
      return
    }
    // The second press must hit the same topic in less than 350 ms: after 200 ms it counts, after
    // 350 it begins anew.
    const isAgain = id === lastPress.id && event.timeStamp - lastPress.time < DOUBLE_PRESS_MS
    // Forgotten, so that a third quick press is a first one again.
    if (isAgain) forgetPress()
    else lastPress = { id, time: event.timeStamp }
    pressTopic(map, event, id, isAgain, signal)
  }
  // The browser moves the focus on mousedown, after pointerdown. Without this it would take away
  // the focus that the press has just given.
  const keepKeyboard = (event: MouseEvent) => {
    if (map.isCoveredAt(event)) return
    if (!(event.target instanceof Element && event.target.closest(TEXT))) event.preventDefault()
  }
  const click = (event: MouseEvent) => {
    const button = (event.target as Element).closest<HTMLElement>(CONTROL)
    const topic = button?.closest<Topic>('me-tpc')
    if (!topic || map.isCoveredAt(event)) return
    selectMap(map)
    runTopicAction(map, button?.dataset.mindAction as MindMapNodeAction, topic.nodeObj.id)
  }
  container.addEventListener('pointerdown', press, { signal })
  // Whoever has typed in between begins anew.
  const forgetPress = () => {
    lastPress = { id: '', time: 0 }
  }
  // In the capture phase, so that keys typed in a topic count as well, even if something further
  // in stops them.
  container.addEventListener('keydown', forgetPress, { capture: true, signal })
  container.addEventListener('mousedown', keepKeyboard, { signal })
  container.addEventListener('click', click, { signal })
  return () => listening.abort()
}

function selectMap({ editor, shapeId }: MindMap): void {
  leaveEditedShape(editor)
  editor.select(shapeId)
}

function pressTopic(
  map: MindMap,
  press: PointerEvent,
  id: string,
  isAgain: boolean,
  signal: AbortSignal,
): void {
  const topic = map.find(id)
  // Closing the text box may have brought a change in which this topic is gone.
  if (!topic) return
  const isOneMore = press.shiftKey || press.ctrlKey || press.metaKey
  if (!isOneMore) map.select(topic)
  else if (map.kit.currentNodes.includes(topic)) map.kit.unselectNodes([topic])
  else map.kit.selectNodes([topic])

  // The root moves the map, but not on the second press of a pair, which is meant for its text.
  const isHandle = !topic.nodeObj.parent && !isAgain
  // Compared on release: if the place is another one by then, the press was a move and opens
  // nothing.
  const start = map.place
  if (isHandle) moveEmbeddedShape({ editor: map.editor, event: press, shape: { id: map.shapeId } })
  onRelease(press, signal, release => {
    if (!release || map.place !== start || isOneMore) return
    // Looked up again, as the topic may have been redrawn or removed while the button was down.
    const pressed = map.find(id)
    if (!pressed) return
    if (isAgain) map.writing.open(pressed)
    else map.toolbarTopicId.set(id)
  })
}

/** Calls back once: with the end of the press, or without when there is none. */
function onRelease(
  { pointerId }: PointerEvent,
  outer: AbortSignal,
  handle: (event: PointerEvent | undefined) => void,
): void {
  // Whichever event comes first takes both listeners away, so the callback can't run twice.
  const listening = new AbortController()
  const end = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return
    listening.abort()
    handle(event.type === 'pointerup' ? event : undefined)
  }
  // If the outer signal ends first, the listeners go and there is no callback.
  const options = { capture: true, signal: AbortSignal.any([listening.signal, outer]) }
  // On the window, so that a release outside the map is heard too.
  window.addEventListener('pointerup', end, options)
  window.addEventListener('pointercancel', end, options)
}

/** Arrows between topics, and the braces around some, are the kit's; it knows only the part of a press that it needs. */
function pressLine({ editor, kit }: MindMap, event: PointerEvent, target: Element): boolean {
  if (target.closest('.circle')) {
    // The kit divides by its own zoom, which here is the canvas's.
    kit.scaleVal = editor.getZoomLevel()
    // The press is the kit's, so no rectangle is begun.
    return true
  }
  // A label lies apart from its line and names it by id; otherwise the line itself was hit.
  const { svgId } = target.closest<HTMLElement>('.svg-label')?.dataset ?? {}
  const line = svgId
    ? kit.nodes.querySelector(`#${CSS.escape(svgId)}`)
    : target.closest('.topiclinks g, .summary g')
  if (!line) return false
  kit.clearSelection()
  const isAgain = event.detail > 1
  if (line.closest('.topiclinks')) {
    if (isAgain) kit.editArrowLabel(line as ArrowSvg)
    else kit.selectArrow(line as ArrowSvg)
  } else if (isAgain) kit.editSummary(line as SummarySvg)
  else kit.selectSummary(line as SummarySvg)
  return true
}

function brush(map: MindMap, press: PointerEvent, signal: AbortSignal): void {
  const { editor, kit } = map
  map.clearSelection()
  // Measured once, when the press begins. Topics without a width aren't displayed, such as those
  // in a folded branch.
  const boxes = [...kit.nodes.querySelectorAll<Topic>('me-tpc')]
    .filter(topic => topic.offsetWidth > 0)
    .map(topic => {
      const { height: h, width: w, x, y } = topic.getBoundingClientRect()
      return { box: new Box(x, y, w, h), topic }
    })
  const listening = new AbortController()
  let isBrushing = false
  const move = (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId) return
    const [start, end] = [press, event].map(({ clientX, clientY }) => ({ x: clientX, y: clientY })) as [
      Point,
      Point,
    ]
    // Once begun it stays a rectangle, even back near its start. 2 px right and 2 down are about
    // 2.8 and still a click; 3 px to one side begin it.
    isBrushing ||= Math.hypot(end.x - start.x, end.y - start.y) >= MIND_MAP_BRUSH_THRESHOLD
    if (!isBrushing) return
    // The canvas draws the rectangle in page coordinates, while topics are compared in those of
    // the window.
    editor.updateInstanceState({
      brush: Box.FromPoints([editor.screenToPage(start), editor.screenToPage(end)]).toJson(),
    })
    const drawn = Box.FromPoints([start, end])
    const touched = boxes.filter(({ box }) => drawn.collides(box)).map(({ topic }) => topic)
    const selected = kit.currentNodes
    // Only the difference is applied. With B and C selected and A and B touched, C is dropped and
    // A is added.
    kit.unselectNodes(selected.filter(topic => !touched.includes(topic)))
    kit.selectNodes(touched.filter(topic => !selected.includes(topic)))
    if (touched.length > 0) map.focus()
  }
  window.addEventListener('pointermove', move, {
    capture: true,
    signal: AbortSignal.any([listening.signal, signal]),
  })
  // Runs for a cancelled press as well. The rectangle goes, and the topics that it touched stay
  // selected.
  const end = () => {
    listening.abort()
    editor.updateInstanceState({ brush: null })
  }
  onRelease(press, signal, end)
}

interface Point {
  x: number
  y: number
}
