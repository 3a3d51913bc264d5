import { isRecord } from '../unknown-values.ts'
import { ALLOWED_COMPONENT_TYPES, type ComponentType } from './component-families.ts'

/** A small interface that an agent has described: controls of our own kit, nested, with their properties and texts. */
export interface ComponentTree {
  root: ComponentNode
  version: 1
}

export interface ComponentNode {
  children?: ComponentNode[]
  /** Names the node's state for later steps. Siblings may share one. */
  id?: string
  props?: Record<string, JsonValue>
  /** Stands before the children. */
  text?: string
  type: ComponentType
}

export type JsonValue = JsonValue[] | boolean | number | string | { [name: string]: JsonValue } | null

export const COMPONENT_TREE_LIMITS = {
  answerLength: 200_000,
  depth: 12,
  idLength: 80,
  nodes: 120,
  textLength: 4000,
  /** Deeper values can be read, but not be written again. */
  valueDepth: 100,
} as const

const FORBIDDEN_NAMES: ReadonlySet<string> = new Set(['children', 'dangerouslySetInnerHTML', 'ref', 'style'])

/** Thrown within this file alone: one bad node spoils the tree. */
class Unacceptable extends Error {}

/** Finds the tree in an agent's answer, or takes one that is parsed already. One bad node, and there is none at all. */
export function parseComponentTree(input: unknown): ComponentTree | undefined {
  if (typeof input === 'string' && input.length > COMPONENT_TREE_LIMITS.answerLength) return undefined
  for (const candidate of candidatesOf(input)) {
    const root = rootOf(candidate)
    if (!root) continue
    try {
      return { root: new TreeReader().node(root, 0), version: 1 }
    } catch (error) {
      if (error instanceof Unacceptable) return undefined
      throw error
    }
  }
  return undefined
}

/** Compact JSON that `parseComponentTree` reads again as the same tree. */
export function serializeComponentTree({ root, version }: ComponentTree): string {
  return JSON.stringify({ root: inOrder(root), version })
}

export function allowedComponentTypes(): string[] {
  return [...ALLOWED_COMPONENT_TYPES]
}

function inOrder({ children, id, props, text, type }: ComponentNode): ComponentNode {
  return { children: children?.map(inOrder), id, props, text, type }
}

/** Agents put words and a fence around what they were asked for. */
function* candidatesOf(input: unknown): Generator<unknown> {
  if (typeof input !== 'string') {
    yield input
    return
  }
  const text = input.trim()
  const braces = text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)
  for (const candidate of new Set([fencedText(text), text.includes('{') ? braces : '', text])) {
    if (!candidate) continue
    try {
      yield JSON.parse(candidate)
    } catch {
      // The next one may be the JSON.
    }
  }
}

/** A pattern would do, but takes minutes for an answer that is an open fence and nothing but spaces. */
function fencedText(text: string): string {
  const fence = '```'
  const opening = text.indexOf(fence)
  if (opening < 0) return ''
  const start = opening + fence.length
  const end = text.indexOf(fence, start)
  if (end < 0) return ''
  return text.slice(start, end).replace(/^json/i, '').trim()
}

type JsonRecord = Record<string, unknown>

function rootOf(value: unknown): JsonRecord | undefined {
  if (!isRecord(value)) return undefined
  if (isRecord(value.root)) return value.root
  if (isRecord(value.tree)) return value.tree
  return typeof value.type === 'string' ? value : undefined
}

class TreeReader {
  #nodeCount = 0

  node(input: JsonRecord, depth: number): ComponentNode {
    this.#nodeCount++
    const { children, id, props, text, type } = input
    accept(this.#nodeCount <= COMPONENT_TREE_LIMITS.nodes && depth <= COMPONENT_TREE_LIMITS.depth)
    accept(typeof type === 'string' && ALLOWED_COMPONENT_TYPES.has(type))
    if (text !== undefined)
      accept(typeof text === 'string' && text.length <= COMPONENT_TREE_LIMITS.textLength)
    const readProps = props === undefined ? undefined : readProperties(props)
    accept(children === undefined || Array.isArray(children))
    const readChildren = (children as unknown[] | undefined)?.map(child => this.#child(child, depth + 1))
    return {
      ...(readChildren && { children: readChildren }),
      ...(typeof id === 'string' && { id: id.slice(0, COMPONENT_TREE_LIMITS.idLength) }),
      ...(readProps && { props: readProps }),
      ...(text !== undefined && { text: text as string }),
      type: type as ComponentType,
    }
  }

  #child(child: unknown, depth: number): ComponentNode {
    if (typeof child === 'string') return this.node({ text: child, type: 'Text' }, depth)
    accept(isRecord(child))
    return this.node(child, depth)
  }
}

function accept(condition: boolean): asserts condition {
  if (!condition) throw new Unacceptable()
}

function readProperties(props: unknown): Record<string, JsonValue> | undefined {
  accept(isRecord(props))
  const entries = Object.entries(props)
  for (const [name, value] of entries) {
    accept(!FORBIDDEN_NAMES.has(name) && !name.startsWith('on') && isJsonValue(value, 0))
  }
  return entries.length > 0 ? (Object.fromEntries(entries) as Record<string, JsonValue>) : undefined
}

function isJsonValue(value: unknown, depth: number): value is JsonValue {
  if (value === null || ['boolean', 'number', 'string'].includes(typeof value)) return true
  if (typeof value !== 'object' || depth === COMPONENT_TREE_LIMITS.valueDepth) return false
  return Object.values(value).every(inner => isJsonValue(inner, depth + 1))
}
