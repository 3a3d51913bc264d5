import type { Editor, TLShape, TLShapeId } from 'tldraw'
import { getToolDefinition, toolResultDataIssue } from '../../../shared/agent-tools/index.ts'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import { trimmedText } from '../../../shared/unknown-values.ts'
import type { CanvasToolContext } from './canvas-agent.ts'

/** A shape as agents see it. */
export interface CanvasElement {
  id: string
  /** What is drawn, such as `ellipse`; of everything else the type. */
  kind: string
  parentId: string
  props: object
  rotation: number
  x: number
  y: number
}

/** Reading waits for nobody's hand. */
export const isReadingTool = (toolName: string) =>
  getToolDefinition(toolName)?.annotations.readOnlyHint === true

/** What agents send, read by one rule each: what isn't of its kind counts as left out. */
export const numberOf = (value: unknown, otherwise: number) =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise
export const idsOf = (value: unknown) =>
  (Array.isArray(value) ? value : []).filter((id): id is TLShapeId => typeof id === 'string')

export function toCanvasElement(shape: TLShape, withProps = true): CanvasElement {
  const { id, parentId, props, rotation, type, x, y } = shape
  const kind = type === 'geo' ? shape.props.geo : type
  return { id, kind, parentId, props: withProps ? props : {}, rotation, x, y }
}

export function listCanvasElements(
  { editor, selectedIds }: Pick<CanvasToolContext, 'editor' | 'selectedIds'>,
  { includeProps, kinds, selectedOnly }: PlainRecord,
): CanvasElement[] {
  const wanted: readonly string[] = idsOf(kinds)
  const selected = new Set(selectedIds())
  return editor
    .getCurrentPageShapesSorted()
    .filter(({ id }) => selectedOnly !== true || selected.has(id))
    .map(shape => toCanvasElement(shape, includeProps === true))
    .filter(({ kind }) => wanted.length === 0 || wanted.includes(kind))
}

/** As many elements as one answer can hold, from the first on. */
export function fittingElements(elements: readonly CanvasElement[]): readonly CanvasElement[] {
  if (!toolResultDataIssue(elements)) return elements
  // One that is too large by itself, such as an embedded picture, keeps none of the others away.
  const all = elements.map(element => (toolResultDataIssue([element]) ? { ...element, props: {} } : element))
  let count = 0
  for (let step = 2 ** Math.ceil(Math.log2(all.length)); step >= 1; step /= 2) {
    const more = count + step
    if (more <= all.length && !toolResultDataIssue(all.slice(0, more))) count = more
  }
  return all.slice(0, count)
}

type ShapeOf<Type extends TLShape['type']> = Extract<TLShape, { type: Type }>

const isOfType = <Type extends TLShape['type']>(
  shape: TLShape | undefined,
  type: Type,
): shape is ShapeOf<Type> => shape?.type === type

/** The one that an agent names, or else the selected one of that type. Fails with what the agent has to know. */
export function targetShape<Type extends TLShape['type']>(
  { editor, selectedIds }: Pick<CanvasToolContext, 'editor' | 'selectedIds'>,
  { shapeId }: PlainRecord,
  type: Type,
  label: string,
): ShapeOf<Type> {
  const id = trimmedText(shapeId) as TLShapeId
  const found = (id ? [id] : selectedIds())
    .map(id => editor.getShape(id))
    .filter(shape => isOfType(shape, type))
  if (found.length > 1) {
    const ids = found.map(shape => shape.id).join(', ')
    throw new Error(`Several ${label}s are selected (${ids}). Pass shapeId to choose one.`)
  }
  if (!found[0]) throw new Error(`Target ${label} not found.`)
  return found[0]
}

/** The canvas leaves locked shapes as they are without a word. */
export function assertUnlocked(editor: Editor, ids: readonly TLShapeId[]): void {
  const locked = ids.filter(id => editor.isShapeOrAncestorLocked(id))
  if (locked.length === 0) return
  const are = locked.length === 1 ? 'is' : 'are'
  throw new Error(`${locked.join(', ')} ${are} locked, so nothing was changed. The user can unlock them.`)
}

const NOT_RESIZABLE = 'The target element does not support resizing by width and height.'

/** A size that is left out stays, and so does the upper left corner. Answers the shape as it is then. */
export function resizeShapeTo(
  editor: Editor,
  shape: TLShape,
  width: number | undefined,
  height: number | undefined,
): TLShape {
  if (width === undefined && height === undefined) return shape
  const before = editor.getShapeGeometry(shape).bounds
  const { h, w } = before
  const target = { h: height ?? h, w: width ?? w }
  if (!(w > 0 && h > 0 && target.w > 0 && target.h > 0)) throw new Error(NOT_RESIZABLE)
  const scaleOrigin = editor.getShapePageTransform(shape).applyToPoint(before.point)
  editor.resizeShape(shape.id, { x: target.w / w, y: target.h / h }, { scaleOrigin })
  const resized = editor.getShape(shape.id)!
  const after = editor.getShapeGeometry(resized).bounds
  const isMeant = target.w !== w || target.h !== h
  if (isMeant && after.w === w && after.h === h) throw new Error(NOT_RESIZABLE)
  return resized
}
