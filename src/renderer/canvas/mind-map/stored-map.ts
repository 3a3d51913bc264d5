import type { Editor, TLShape, TLShapeId } from 'tldraw'
import { mergeMindMaps } from '../../../shared/canvas/merge-mind-maps.ts'
import { type TypedTopic, withTypedTopic } from '../../../shared/canvas/mind-map-data.ts'
import type { CanvasShapeProps } from '../../../shared/canvas/shape-props.ts'
import type { EditCommand } from '../../../shared/window-records.ts'
import { type CanvasStep, canvasSteps } from '../canvas-steps.ts'

type MindMapShape = TLShape<'mind-elixir'>
export type MindMapData = CanvasShapeProps['mind-elixir']['data']

/** What the map on the screen answers and does for its stored data. */
interface ShownMap {
  editor: Editor
  /** The text of what is shown. */
  read: () => string
  shapeId: TLShapeId
  show: (data: MindMapData) => void
  /** What stands in the topic that is being written, if it isn't the topic's text yet. */
  typed: () => TypedTopic | undefined
}

/** What a step of the canvas has done to the map. */
interface Change {
  after?: MindMapData
  before?: MindMapData
  /** `map` made or deleted it as a whole, `shape` left the topics alone, such as a move. */
  kind: 'edit' | 'map' | 'redo' | 'shape' | 'undo'
}

/**
 * Keeps a map's topics in its shape. Their history is the canvas's, but undoing in a map means the map's own last change.
 * Where something else was drawn since, a new step takes that change back.
 */
export class StoredMap {
  readonly #map: ShownMap
  #data: MindMapData
  #text = ''
  #typed: string | undefined
  /** Written by others while a topic is being typed. */
  #waiting: MindMapData | undefined
  #isTyping = false
  /** What is typed goes on in the step that it began with. */
  #isStepOpen = false

  constructor(map: ShownMap, data: MindMapData) {
    this.#map = map
    this.#data = data
  }

  /** What is shown now is what is stored. */
  settle(): void {
    this.#text = this.#map.read()
    this.#typed = undefined
  }

  /** Takes what has changed on the screen into the shape, what is being typed included. */
  write(): void {
    const typed = this.#map.typed()
    if (this.#waiting !== undefined && !typed) return
    const text = this.#map.read()
    if (text === this.#text && typed?.topic === this.#typed) return
    this.#text = text
    this.#typed = typed?.topic
    const data = this.#waiting ?? (JSON.parse(text) as MindMapData)
    this.#put(typed ? withTypedTopic(data, typed) : data)
  }

  /** The shape holds something else than it did. */
  adopt(data: MindMapData): void {
    if (data === this.#data || JSON.stringify(data) === JSON.stringify(this.#data)) return
    this.#data = data
    if (this.#isTyping) this.#waiting = data
    else this.#map.show(data)
  }

  /** A new topic isn't stored yet when its first text is begun, so both become one step. */
  beginTyping(): void {
    this.#isTyping = true
    this.#isStepOpen = false
  }

  /** `topic` is what was being written, with the text that it has now. */
  endTyping(topic: TypedTopic): void {
    if (this.#waiting === undefined) this.write()
    else {
      const data = withTypedTopic(this.#waiting, topic)
      this.#waiting = undefined
      if (JSON.stringify(data) !== JSON.stringify(this.#data)) this.#put(data)
      this.#map.show(data)
    }
    this.#isTyping = false
    this.#isStepOpen = false
  }

  undo(): void {
    this.#go('undo')
  }

  redo(): void {
    this.#go('redo')
  }

  #go(command: EditCommand): void {
    const { editor } = this.#map
    const [next] = canvasSteps(editor, command)
    const isNext = next && this.#isOwn(next, command === 'undo' ? ['edit', 'redo', 'shape'] : undefined)
    if (isNext) {
      for (let press = 0; press < next.presses; press++) editor[command]()
      return
    }
    const last = this.#lastChange(command)
    if (!last) return
    // What others have made of the map since stays.
    const merged = mergeMindMaps({ base: last.after, mine: this.#data, theirs: last.before })
    this.#store(merged as MindMapData, command)
  }

  /** The map's last edit that isn't undone, or the last undo that isn't redone. */
  #lastChange(command: EditCommand): Change | undefined {
    let reverted = 0
    for (const step of canvasSteps(this.#map.editor, 'undo')) {
      const change = this.#changeIn(step)
      if (!change || change.kind === 'shape') continue
      if (change.kind === 'map') return undefined
      if (change.kind === command) reverted++
      else if (reverted > 0) reverted--
      else return command === 'redo' && change.kind === 'edit' ? undefined : change
    }
    return undefined
  }

  #changeIn({ diff, drawn, mark }: CanvasStep): Change | undefined {
    const { shapeId } = this.#map
    if (!drawn.includes(shapeId)) return undefined
    const [before, after] = (diff.updated[shapeId] ?? []) as MindMapShape[]
    if (!before || !after) return { kind: 'map' }
    const change = { after: after.props.data, before: before.props.data }
    if (change.after === change.before) return { ...change, kind: 'shape' }
    const own = /^\[mind map (\w+)/.exec(mark)?.[1] as EditCommand | 'edit' | undefined
    return { ...change, kind: own ?? 'edit' }
  }

  /** It has changed this map and nothing else, in one of these ways. */
  #isOwn(step: CanvasStep, kinds?: Change['kind'][]): boolean {
    const change = step.drawn.length === 1 ? this.#changeIn(step) : undefined
    return change?.before !== undefined && (!kinds || kinds.includes(change.kind))
  }

  #put(data: MindMapData): void {
    const [last] = this.#isStepOpen ? canvasSteps(this.#map.editor, 'undo') : []
    const isSameStep = last && this.#isOwn(last, ['edit'])
    this.#data = data
    this.#store(data, isSameStep ? undefined : 'edit')
    this.#isStepOpen = this.#isTyping
  }

  #store(data: MindMapData, kind?: EditCommand | 'edit'): void {
    const { editor, shapeId } = this.#map
    if (kind) editor.markHistoryStoppingPoint(`mind map ${kind}`)
    editor.updateShape({ id: shapeId, props: { data }, type: 'mind-elixir' })
  }
}
