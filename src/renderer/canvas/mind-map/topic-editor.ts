import type { TypedTopic } from '../../../shared/canvas/mind-map-data.ts'
import { writtenTopic } from '../written-topic.ts'
import type { MindMap } from './mind-map.ts'
import type { Topic } from './mind-map-kit.ts'

/** The kit lays a box over the topic whose text is being written, and takes it away when the box loses the keyboard. */
export class TopicEditor {
  readonly #map: MindMap
  #box: HTMLElement | undefined
  #node: Topic['nodeObj'] | undefined
  /** The text of a new topic is selected, so that the first letter replaces it. */
  #newId: string | undefined

  constructor(map: MindMap) {
    this.#map = map
    const { kit } = map
    const { generateNewObj } = kit
    kit.generateNewObj = () => {
      const node = generateNewObj.call(kit)
      this.#newId = node.id
      return node
    }
    kit.bus.addListener('operation', operation => {
      if (operation.name === 'beginEdit') this.#watch(operation.obj)
    })
  }

  get isOpen(): boolean {
    return this.#box !== undefined
  }

  /** What stands in the box, once it is another text than the topic's. */
  typed(): TypedTopic | undefined {
    // biome-ignore lint/performance/useDomNodeTextContent: the kit reads it like this, and lines are broken by elements
    const topic = this.#box?.innerText.trim()
    if (!this.#node || !topic || topic === this.#node.topic) return undefined
    return { ...placeOf(this.#node), topic }
  }

  open(topic: Topic): void {
    this.close()
    void this.#map.kit.beginEdit(this.#map.find(topic.nodeObj.id))
  }

  /** Keeps what was typed. */
  close(): void {
    const box = this.#box
    if (!box) return
    box.blur()
    // It may not have had the keyboard.
    if (box.isConnected) box.dispatchEvent(new FocusEvent('blur'))
    this.#end()
  }

  #watch(node: Topic['nodeObj']): void {
    const { editor, kit, shapeId, stored, toolbarTopicId } = this.#map
    const box = kit.nodes.querySelector<HTMLElement>(':scope > #input-box')
    const topic = this.#map.find(node.id)
    if (!box || !topic) return
    this.#box = box
    this.#node = node
    toolbarTopicId.set(undefined)
    writtenTopic.set(editor, { shapeId, topicId: node.id })
    stored.beginTyping()
    if (node.id !== this.#newId) getSelection()?.collapseToEnd()
    this.#newId = undefined
    if (topic.image) showImageInTopicEditor(box, topic.image)
    this.#map.bringIntoView(box)
    box.addEventListener('input', () => this.#map.bringIntoView(box))
    // After the kit's own listener, which is yet to come: it takes the text over.
    queueMicrotask(() => box.addEventListener('blur', () => queueMicrotask(() => this.#end(box))))
  }

  #end(box = this.#box): void {
    const node = this.#node
    if (!node || !box || box !== this.#box) return
    this.#box = undefined
    this.#node = undefined
    this.#map.stored.endTyping({ ...placeOf(node), topic: node.topic })
    writtenTopic.set(this.#map.editor, undefined)
  }
}

const placeOf = ({ id, parent }: Topic['nodeObj']) => ({ id, ...(parent && { parentId: parent.id }) })

/** The box hides the topic, and its picture with it. */
function showImageInTopicEditor(box: HTMLElement, image: HTMLImageElement): void {
  const below = Number.parseFloat(getComputedStyle(image).marginBottom) || 0
  Object.assign(box.style, {
    backgroundImage: `url(${JSON.stringify(image.src)})`,
    backgroundPosition: `${image.offsetLeft}px ${image.offsetTop}px`,
    backgroundRepeat: 'no-repeat',
    backgroundSize: `${image.offsetWidth}px ${image.offsetHeight}px`,
    minWidth: `${image.offsetWidth + 2 * image.offsetLeft}px`,
    paddingTop: `${image.offsetTop + image.offsetHeight + below}px`,
  })
}
