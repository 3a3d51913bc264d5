import type { Editor, TLShapeId } from 'tldraw'
import { type TypedTopic, withTypedTopic } from '../../../shared/canvas/mind-map-data.ts'
import type { CanvasShapeProps } from '../../../shared/canvas/shape-props.ts'
import { followSteps } from '../followed-steps.ts'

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

/** One change of the map that can be undone. Without data it has moved the whole map. */
interface Step {
  before?: MindMapData | undefined
}

interface UndoneStep extends Step {
  after: MindMapData
  /** The canvas has it among what it can redo. */
  isOnCanvas: boolean
}

/**
 * Keeps a map's topics in its shape, and their history. Undoing in a map means its own last change, whatever was drawn
 * elsewhere since. As long as nothing was, the canvas undoes it, and both agree about what comes next.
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
  #steps: Step[] = []
  #undone: UndoneStep[] = []
  /** That many of the last steps are also the canvas's last ones. */
  #lastOnCanvas = 0
  #isOwnChange = false
  readonly dispose: () => void

  constructor(map: ShownMap, data: MindMapData) {
    this.#map = map
    this.#data = data
    this.dispose = followSteps(map.editor, () => {
      if (!this.#isOwnChange) this.#canvasHasChanged()
    })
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
    if (!this.#isOwnChange) {
      this.#steps = []
      this.#undone = []
      this.#lastOnCanvas = 0
    }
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

  /** The user moves the map by its root. The answered function ends it, and says whether it went anywhere. */
  beginMove(): () => boolean {
    const { editor, shapeId } = this.#map
    const placeOf = () => {
      const { parentId, x, y } = editor.getShape(shapeId) ?? {}
      return [parentId, x, y].join()
    }
    const start = placeOf()
    this.#isOwnChange = true
    return () => {
      this.#isOwnChange = false
      const hasMoved = placeOf() !== start
      if (hasMoved) this.#add({})
      return hasMoved
    }
  }

  undo(): void {
    // A move that something else came after can only be undone on the canvas.
    if (this.#lastOnCanvas === 0) this.#steps = this.#steps.filter(({ before }) => before !== undefined)
    const step = this.#steps.pop()
    if (!step) return
    const after = this.#data
    const isOnCanvas = this.#lastOnCanvas > 0
    if (isOnCanvas) {
      this.#lastOnCanvas--
      this.#change(editor => editor.undo())
    } else if (step.before !== undefined) this.#replace(step.before)
    this.#undone.push({ ...step, after, isOnCanvas })
  }

  redo(): void {
    const step = this.#undone.pop()
    if (!step) return
    if (step.isOnCanvas && this.#map.editor.canRedo()) {
      this.#change(editor => editor.redo())
      this.#lastOnCanvas++
    } else if (step.before !== undefined) this.#replace(step.after)
    this.#steps.push({ before: step.before })
  }

  #canvasHasChanged(): void {
    this.#lastOnCanvas = 0
    this.#undone = this.#undone.map(step => ({ ...step, isOnCanvas: false }))
  }

  #add(step: Step): void {
    this.#steps.push(step)
    this.#undone = []
    this.#lastOnCanvas++
  }

  #put(data: MindMapData): void {
    const isSameStep = this.#isTyping && this.#isStepOpen && this.#lastOnCanvas > 0
    if (!isSameStep) this.#add({ before: this.#data })
    this.#isStepOpen = true
    this.#store(data, !isSameStep)
  }

  #replace(data: MindMapData): void {
    this.#store(data, true)
    this.#map.show(data)
  }

  #store(data: MindMapData, isStep: boolean): void {
    const { editor, shapeId } = this.#map
    this.#data = data
    if (isStep) editor.markHistoryStoppingPoint('mind map')
    this.#change(() => editor.updateShape({ id: shapeId, props: { data }, type: 'mind-elixir' }))
  }

  #change(change: (editor: Editor) => unknown): void {
    this.#isOwnChange = true
    try {
      change(this.#map.editor)
    } finally {
      this.#isOwnChange = false
    }
  }
}
