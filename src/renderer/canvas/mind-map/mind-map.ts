import {
  atom,
  type Editor,
  react,
  type TLEventInfo,
  type TLShape,
  type TLShapeId,
  unsafe__withoutCapture,
} from 'tldraw'
import { readableMindMap } from '../../../shared/canvas/mind-map-data.ts'
import { disposeAll } from '../../../shared/disposers.ts'
import { offerEditHistory } from '../../surface/edit-history.ts'
import { fittedFrame } from './frame-fit.ts'
import {
  createMindMapKit,
  kitDataOf,
  type MindElixirInstance,
  storedMapText,
  type Topic,
} from './mind-map-kit.ts'
import { type MindMapData, StoredMap } from './stored-map.ts'
import { refreshMindMapControls, restyleMindMapTopics } from './topic-controls.ts'
import { TopicEditor } from './topic-editor.ts'
import { installTopicKeys } from './topic-keys.ts'
import { installTopicPresses } from './topic-presses.ts'

interface Point {
  x: number
  y: number
}

type MindMapShape = TLShape<'mind-elixir'>

interface MindMapOptions {
  editor: Editor
  /** What the map is drawn in. It is as large as the shape is laid out. */
  element: HTMLDivElement
  shapeId: TLShapeId
}

const KEPT_IN_VIEW = 24

/** One mind map as it stands on a canvas. */
export class MindMap {
  readonly editor: Editor
  readonly shapeId: TLShapeId
  readonly kit: MindElixirInstance
  readonly stored: StoredMap
  readonly writing: TopicEditor
  /** Changes whenever topics may lie elsewhere in the shape. */
  readonly layout = atom('mind map layout', 0)
  readonly toolbarTopicId = atom<string | undefined>('topic with a toolbar', undefined)
  /** Where the map's corner lies in the shape. */
  #corner: Point = { x: 0, y: 0 }
  /** Where the root lies in the shape: topics that come and go leave it there. */
  #root: Point | undefined
  #seen: MindMapShape | undefined
  /** Drawn while nothing could be measured. */
  #isUnmeasured = true
  #isWriteAhead = false
  isDisposed = false
  readonly #stops: (() => unknown)[] = []

  constructor({ editor, element, shapeId }: MindMapOptions) {
    this.editor = editor
    this.shapeId = shapeId
    const data = this.#shape!.props.data
    const readable = readableMindMap(data)
    if (!readable) throw new Error('There is no root topic.')

    this.kit = createMindMapKit(element)
    this.writing = new TopicEditor(this)
    this.stored = new StoredMap(
      {
        editor,
        read: () => storedMapText(this.kit),
        shapeId,
        show: shown => this.#show(shown),
        typed: () => this.writing.typed(),
      },
      data,
    )
    this.#adaptKit()
    this.kit.init(kitDataOf(readable))
    this.stored.settle()

    const sizes = new ResizeObserver(() => this.#measure())
    sizes.observe(this.kit.nodes)
    // The canvas hears of no press in a map.
    const pressElsewhere = ({ name }: TLEventInfo) => {
      if (name === 'pointer_down') this.clearSelection()
    }
    editor.on('event', pressElsewhere)
    const canvas = editor.getContainer()
    const enter = (event: KeyboardEvent) => {
      const isMeant = event.key === 'Enter' && event.target === canvas && !element.closest('[inert]')
      if (!isMeant || editor.getOnlySelectedShapeId() !== shapeId) return
      event.preventDefault()
      event.stopImmediatePropagation()
      this.select(this.root)
      this.focus()
    }
    canvas.addEventListener('keydown', enter, true)
    this.#stops.push(
      () => editor.off('event', pressElsewhere),
      () => canvas.removeEventListener('keydown', enter, true),
      installTopicPresses(this),
      installTopicKeys(this),
      () => sizes.disconnect(),
      react('mind map data', () => {
        const shape = this.#shape
        if (shape) unsafe__withoutCapture(() => this.#follow(shape))
      }),
      offerEditHistory({ element: () => element, redo: () => this.redo(), undo: () => this.undo() }),
    )
  }

  dispose(): void {
    this.writing.close()
    this.isDisposed = true
    disposeAll(this.#stops)
    this.kit.destroy()
  }

  get #shape() {
    const shape = this.editor.getShape(this.shapeId)
    return shape?.type === 'mind-elixir' ? shape : undefined
  }

  /** Another one once the map was moved. */
  get place(): string {
    const { parentId, x, y } = this.#shape ?? {}
    return [parentId, x, y].join()
  }

  get root(): Topic {
    return this.kit.nodes.querySelector<Topic>('me-root > me-tpc')!
  }

  /** Undefined when it is gone, or in a folded branch. */
  find(id: string): Topic | undefined {
    return this.kit.nodes.querySelector<Topic>(`[data-nodeid="me${CSS.escape(id)}"]`) ?? undefined
  }

  /** Also for topics that are selected already: these alone are afterwards. */
  select(...topics: Topic[]): void {
    this.kit.clearSelection()
    this.kit.selectNodes(topics)
  }

  focus(): void {
    this.kit.container.focus({ preventScroll: true })
  }

  /** Whoever has chosen nothing in the map goes on with it as a whole, or elsewhere: the canvas has the keyboard. */
  clearSelection(): void {
    const hasKeyboard = this.kit.container.contains(document.activeElement)
    this.writing.close()
    this.kit.clearSelection()
    this.toolbarTopicId.set(undefined)
    if (hasKeyboard) this.editor.getContainer().focus({ preventScroll: true })
  }

  undo(): void {
    if (this.writing.isOpen) document.execCommand('undo')
    else this.stored.undo()
  }

  redo(): void {
    if (this.writing.isOpen) document.execCommand('redo')
    else this.stored.redo()
  }

  deleteShape(): void {
    this.editor.markHistoryStoppingPoint('delete')
    const selected = this.editor.getSelectedShapeIds()
    this.editor.deleteShapes(selected.includes(this.shapeId) ? selected : [this.shapeId])
  }

  /** Another shape lies over the map there. It is the one that the canvas outlines, and so the one that is pressed. */
  isCoveredAt({ clientX, clientY }: MouseEvent): boolean {
    const { editor } = this
    const point = editor.screenToPage({ x: clientX, y: clientY })
    const margin = editor.options.hitTestMargin / editor.getZoomLevel()
    const top = editor.getShapeAtPoint(point, { margin, renderingOnly: true })
    return top !== undefined && top.id !== this.shapeId
  }

  /** The middle of a topic's lower edge on the page. */
  belowTopic(topic: Topic): Point {
    const { x, y } = offsetIn(this.kit.nodes, topic)
    const { scaleX = 1, scaleY = 1 } = this.#shape?.props ?? {}
    return this.editor.getShapePageTransform(this.shapeId).applyToPoint({
      x: (this.#corner.x + x + topic.offsetWidth / 2) * Math.abs(scaleX),
      y: (this.#corner.y + y + topic.offsetHeight) * Math.abs(scaleY),
    })
  }

  /** Changes the map so that this topic stays where it is, and not the root. */
  keepInPlace(id: string, change: () => void): void {
    const before = this.#placeOf(id)
    change()
    const after = this.#placeOf(id)
    if (before && after)
      this.#moveTo({ x: this.#corner.x + before.x - after.x, y: this.#corner.y + before.y - after.y })
    this.#root = this.#placeOf(this.root.nodeObj.id)
  }

  /** The canvas moves as far as it takes to see what is being worked on. */
  bringIntoView(element: HTMLElement): void {
    const { bottom, left, right, top } = element.getBoundingClientRect()
    const view = this.editor.getContainer().getBoundingClientRect()
    const beyond = (from: number, to: number, start: number, end: number) => {
      const isLarger = to - from > end - start - 2 * KEPT_IN_VIEW
      if (from < start + KEPT_IN_VIEW || isLarger) return start + KEPT_IN_VIEW - from
      return Math.min(0, end - KEPT_IN_VIEW - to)
    }
    const x = beyond(left, right, view.left, view.right)
    const y = beyond(top, bottom, view.top, view.bottom)
    if (x === 0 && y === 0) return
    const camera = this.editor.getCamera()
    this.editor.setCamera({ x: camera.x + x / camera.z, y: camera.y + y / camera.z, z: camera.z })
  }

  #adaptKit(): void {
    const { bus, container } = this.kit
    const { clearSelection, expandNode, layout, linkDiv, refresh } = this.kit
    this.kit.layout = () => {
      layout.call(this.kit)
      // Before the lines are drawn, for braces take room beside the topics.
      this.kit.nodes.toggleAttribute('data-braced', this.kit.summaries.length > 0)
    }
    this.kit.linkDiv = branch => {
      // For its style. One that looks for topics below by itself holds up each of the lines in a map of many topics.
      for (const wrapper of this.kit.nodes.querySelectorAll('me-wrapper'))
        wrapper.toggleAttribute('data-leaf', wrapper.children[1]?.tagName !== 'ME-CHILDREN')
      linkDiv.call(this.kit, branch)
    }
    this.kit.selectNode = (topic, isNew) => {
      // What a folded root hides can't be meant.
      if (this.root.nodeObj.expanded === false && topic.nodeObj.parent) return
      clearSelection.call(this.kit)
      this.kit.selectNodes([topic])
      if (isNew) bus.fire('selectNewNode', topic.nodeObj)
    }
    this.kit.expandNode = (topic, isExpanded) => {
      if (topic.nodeObj.parent) return expandNode.call(this.kit, topic, isExpanded)
      // The kit can't fold the root.
      topic.nodeObj.expanded = isExpanded ?? topic.nodeObj.expanded === false
      refreshMindMapControls(this.kit)
      this.kit.linkDiv()
      bus.fire('expandNode', topic.nodeObj)
    }
    this.kit.refresh = data => {
      const selected = this.kit.currentNodes.map(({ nodeObj }) => nodeObj)
      refresh.call(this.kit, data)
      this.#selectAgain(selected)
    }
    this.kit.toCenter = () => this.#centre()
    const countSelected = () => {
      const { length } = this.kit.currentNodes
      container.dataset.mindNodeSelectionCount = String(length)
      container.dataset.mindNodeSelectionMode = ['none', 'single'][length] ?? 'multiple'
    }
    countSelected()
    const write = () => this.#writeSoon()
    bus.addListener('selectNodes', countSelected)
    bus.addListener('unselectNodes', countSelected)
    bus.addListener('linkDiv', () => this.#followRedraw())
    bus.addListener('operation', write)
    bus.addListener('expandNode', write)
    bus.addListener('changeDirection', write)
  }

  #follow(shape: MindMapShape): void {
    const before = this.#seen
    this.#seen = shape
    if (before && this.#root && before.props.data !== shape.props.data) {
      // Undoing brings back the frame, too, that the topics had then. They themselves stay where they are.
      const { scaleX = 1, scaleY = 1 } = shape.props
      const { x, y } = this.#root
      this.#root = {
        x: x + (before.x - shape.x) / Math.abs(scaleX),
        y: y + (before.y - shape.y) / Math.abs(scaleY),
      }
    }
    this.stored.adopt(shape.props.data)
  }

  /** Topics that are gone leave their place to the next one above. */
  #selectAgain(selected: readonly Topic['nodeObj'][]): void {
    const found = selected.flatMap(node => {
      for (let next: typeof node | undefined = node; next; next = next.parent) {
        const topic = this.find(next.id)
        if (topic) return topic
      }
      return []
    })
    this.kit.selectNodes([...new Set(found)])
  }

  /** What somebody else has written, or what undoing has brought back. */
  #show(data: MindMapData): void {
    const readable = readableMindMap(data)
    if (!readable || this.isDisposed) return
    const shown = kitDataOf(readable)
    const { direction, theme } = shown
    if (direction !== undefined) this.kit.direction = direction
    if (theme) this.kit.changeTheme(theme, false)
    this.kit.refresh(shown)
    this.stored.settle()
  }

  /** At the end of the whole operation, for the kit tells of it in parts. */
  #writeSoon(): void {
    if (this.#isWriteAhead) return
    this.#isWriteAhead = true
    queueMicrotask(() => {
      this.#isWriteAhead = false
      if (!this.isDisposed) this.stored.write()
    })
  }

  #followRedraw(): void {
    restyleMindMapTopics(this.kit)
    refreshMindMapControls(this.kit)
    this.#writeSoon()
    if (this.kit.nodes.offsetWidth === 0) {
      this.#isUnmeasured = true
      return
    }
    const root = this.#root && this.#placeOf(this.root.nodeObj.id)
    if (this.#root && root)
      this.#moveTo({
        x: this.#corner.x + this.#root.x - root.x,
        y: this.#corner.y + this.#root.y - root.y,
      })
  }

  /** Once the topics have another size, and before that can be seen. */
  #measure(): void {
    if (this.kit.nodes.offsetWidth === 0) return
    if (this.#isUnmeasured) {
      this.#isUnmeasured = false
      this.#root = undefined
      this.kit.linkDiv()
      this.#centre()
    }
    this.fitMindMapShape()
  }

  #centre(): void {
    const { nodes } = this.kit
    const shape = this.#shape
    if (!shape || nodes.offsetWidth === 0) return
    const { h, w } = shape.props
    const content = this.#contentBox()
    this.#moveTo({ x: (w - content.w) / 2 - content.x, y: (h - content.h) / 2 - content.y })
    this.#root = this.#placeOf(this.root.nodeObj.id)
  }

  /** The frame goes along with the topics, which stay where they are. That is no edit. */
  fitMindMapShape(): void {
    const shape = this.#shape
    if (!shape || Math.abs(shape.rotation) > 0.001) return
    const content = this.#contentBox()
    const fitted = fittedFrame(
      { ...content, x: this.#corner.x + content.x, y: this.#corner.y + content.y },
      shape.props,
    )
    if (!fitted) return
    const { origin, ...size } = fitted
    const { scaleX = 1, scaleY = 1 } = shape.props
    this.#moveTo({ x: this.#corner.x - origin.x, y: this.#corner.y - origin.y })
    this.#root = this.#placeOf(this.root.nodeObj.id)
    const x = shape.x + origin.x * Math.abs(scaleX)
    const y = shape.y + origin.y * Math.abs(scaleY)
    this.editor.store.mergeRemoteChanges(() => {
      this.editor.store.put([{ ...shape, props: { ...shape.props, ...size }, x, y }])
    })
  }

  /** All topics, and the words that stand beside some. */
  #contentBox() {
    const { labelContainer, nodes } = this.kit
    let [left, top, right, bottom] = [0, 0, nodes.offsetWidth, nodes.offsetHeight]
    for (const label of labelContainer.children as HTMLCollectionOf<HTMLElement>) {
      left = Math.min(left, label.offsetLeft)
      top = Math.min(top, label.offsetTop)
      right = Math.max(right, label.offsetLeft + label.offsetWidth)
      bottom = Math.max(bottom, label.offsetTop + label.offsetHeight)
    }
    return { h: bottom - top, w: right - left, x: left, y: top }
  }

  #placeOf(id: string): Point | undefined {
    const topic = this.find(id)
    if (!topic) return undefined
    const { x, y } = offsetIn(this.kit.nodes, topic)
    return { x: this.#corner.x + x, y: this.#corner.y + y }
  }

  #moveTo(corner: Point): void {
    this.#corner = corner
    // In two dimensions: ten large maps with layers of their own would slow the canvas down.
    this.kit.map.style.transform = `translate(${corner.x}px, ${corner.y}px)`
    this.layout.update(count => count + 1)
  }
}

function offsetIn(outer: HTMLElement, element: HTMLElement): Point {
  let [x, y] = [0, 0]
  for (
    let next: Element | null = element;
    next instanceof HTMLElement && next !== outer;
    next = next.offsetParent
  ) {
    x += next.offsetLeft
    y += next.offsetTop
  }
  return { x, y }
}
