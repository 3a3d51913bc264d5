import { isRecord } from '../unknown-values.ts'
import type { PlainRecord } from './snapshot.ts'

/** What a mind map on a canvas holds, as far as it is read without the kit that draws it. */

export interface MindMapTopic extends PlainRecord {
  children: MindMapTopic[]
  id: string
  topic: string
}

export interface ReadableMindMap extends PlainRecord {
  arrows: PlainRecord[]
  nodeData: MindMapTopic
  summaries: PlainRecord[]
}

const labelOf = (value: unknown) =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''

const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

/** Over topics that lie in each other 300 times the browser gives up the whole window, after each start again. */
const MAX_LEVELS = 100

const isTooDeep = ({ children }: PlainRecord, level = 1): boolean =>
  level > MAX_LEVELS || recordsIn(children).some(child => isTooDeep(child, level + 1))

/**
 * A copy that the kit can draw, whoever wrote the original: it needs texts, and an ID for every topic. Markup that it
 * would put into the page is left out. Undefined when there is no root, or no end of levels.
 */
export function readableMindMap(data: unknown): ReadableMindMap | undefined {
  if (!isRecord(data) || !isRecord(data.nodeData) || isTooDeep(data.nodeData)) return undefined
  const ids = new Set<string>()
  const read = ({
    dangerouslySetInnerHTML: _markup,
    parent: _parent,
    ...fields
  }: PlainRecord): MindMapTopic => {
    const given = labelOf(fields.id)
    const id = given && !ids.has(given) ? given : `topic-${ids.size}-${Math.random().toString(36).slice(2)}`
    ids.add(id)
    return { ...fields, children: recordsIn(fields.children).map(read), id, topic: labelOf(fields.topic) }
  }
  const label = (record: PlainRecord) => ({ ...record, label: labelOf(record.label) })
  return {
    ...data,
    arrows: recordsIn(data.arrows).map(label),
    nodeData: read(data.nodeData),
    summaries: recordsIn(data.summaries).map(label),
  }
}

/** All topics, the root first, one on a line. */
export function mindMapTopics(data: unknown): string {
  const topics: string[] = []
  const read = (value: unknown) => {
    if (!isRecord(value)) return
    if (typeof value.topic === 'string') topics.push(value.topic)
    read(value.nodeData)
    if (Array.isArray(value.children)) value.children.forEach(read)
  }
  read(data)
  return topics.join('\n')
}

export interface TypedTopic {
  id: string
  /** Where it stands when others have removed it meanwhile. */
  parentId?: string
  topic: string
}

/** The map with what is being typed in one of its topics, also when another writer doesn't know that topic. */
export function withTypedTopic<Data>(data: Data, { id, parentId, topic }: TypedTopic): Data {
  const root = isRecord(data) ? data.nodeData : undefined
  if (!isRecord(root)) return data
  const isThere = Boolean(findNode(root, id))
  const parent = isThere || parentId === undefined ? undefined : (findNode(root, parentId) ?? root)
  if (!isThere && !parent) return data
  const write = (node: PlainRecord): PlainRecord => {
    const children = recordsIn(node.children).map(write)
    if (node === parent) children.push({ children: [], id, topic })
    return { ...node, children, ...(node.id === id && { topic }) }
  }
  return { ...data, nodeData: write(root) }
}

function findNode(node: PlainRecord, id: string): PlainRecord | undefined {
  if (node.id === id) return node
  for (const child of recordsIn(node.children)) {
    const found = findNode(child, id)
    if (found) return found
  }
  return undefined
}
