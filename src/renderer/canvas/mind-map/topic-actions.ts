/*
 * Carries out what a topic's buttons ask for, and takes topics away. A command names its topic by
 * id, since closing the open text box can have the map drawn anew, which would leave an element
 * from before out of date. A picture comes later than its command, after a file dialog and a
 * decode, so the same path of closing, finding and selecting is taken again once it is there.
 */
import { toast } from '../../controls/toast.tsx'
import type { MindMap } from './mind-map.ts'
import type { Topic } from './mind-map-kit.ts'
import { fitTopicImage, readTopicImage } from './topic-image.ts'

/** What the buttons of a topic do. */

export const MIND_MAP_NODE_ACTIONS = [
  { action: 'add-child', label: 'Add child' },
  { action: 'add-sibling', label: 'Add sibling' },
  { action: 'insert-image', label: 'Insert image' },
  { action: 'delete', label: 'Delete' },
] as const

export type MindMapNodeAction = (typeof MIND_MAP_NODE_ACTIONS)[number]['action']

export function runTopicAction(map: MindMap, action: string | undefined, id: string): void {
  // What is being typed elsewhere is taken over first, and may bring a change from outside along.
  map.writing.close()
  map.toolbarTopicId.set(undefined)
  // An id that is no longer found ends the command here, after the text box and the toolbar are
  // already closed.
  const topic = map.find(id)
  if (!topic) return
  map.select(topic)
  map.focus()
  if (action === 'insert-image') chooseImage(map, id)
  else if (action === 'toggle-collapse') toggleTopicCollapse(map, topic)
  else if (action === 'add-child') void map.kit.addChild(topic)
  else if (action === 'add-sibling') void map.kit.insertSibling('after', topic)
  else if (action === 'delete') deleteTopics(map, [topic])
}

function toggleTopicCollapse(map: MindMap, topic: Topic): void {
  map.keepInPlace(topic.nodeObj.id, () => map.kit.expandNode(topic))
}

/** The root stands for the whole map. */
export function deleteTopics(map: MindMap, topics: readonly Topic[]): void {
  // The root is the topic without a parent, and one root among many topics is enough to delete the
  // shape.
  if (topics.some(({ nodeObj }) => !nodeObj.parent)) map.deleteShape()
  else removeMindMapNodes(map, topics)
}

/** Takes topics away with all that is below them, and selects the one above. */
export function removeMindMapNodes(map: MindMap, topics: readonly Topic[]): void {
  // The root is left out, so a list that holds nothing else removes nothing.
  const removed = topics.filter(({ nodeObj }) => nodeObj.parent)
  if (removed.length > 0) void map.kit.removeNodes(removed)
}

function chooseImage(map: MindMap, id: string): void {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = 'image/*'
  input.onchange = () => {
    const [file] = input.files ?? []
    if (file) void insertImage(map, id, file)
  }
  input.click()
}

async function insertImage(map: MindMap, id: string, file: File): Promise<void> {
  try {
    const { height, url, width } = await readTopicImage(file)
    // The map can have gone while the file was read and decoded.
    if (map.isDisposed) return
    map.writing.close()
    const topic = map.find(id)
    if (!topic) return
    // A picture of 1000 by 500 is scaled by the smaller of 160/1000 and 120/500, which is 0.16,
    // and becomes 160 by 80.
    const image = { fit: 'contain' as const, url, ...fitTopicImage({ height, width }) }
    void map.kit.reshapeNode(topic, { image })
    map.select(topic)
    map.focus()
  } catch (error) {
    toast.error(error instanceof Error ? error.message : 'Unable to load image.')
  }
}
