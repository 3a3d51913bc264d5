import type { Editor, TLShape, TLShapeId } from 'tldraw'
import type { ContextItem } from '../../../../shared/chat-context/index.ts'
import type { ImageAttachmentRef } from '../../../../shared/conversation.ts'
import { ASSET_ID_PATTERN } from '../../../../shared/workspace-record.ts'
import { isCanvasInteractionBusy } from '../../interaction.ts'
import { shapeName } from '../../shape-names.ts'
import { contextNodeContents } from './context-node-contents.ts'

/** What the chat beside a canvas, and its agent, are told of a selected shape. */
export interface CanvasContextItem {
  id: string
  /** Of a picture that is kept in the project. */
  image?: ImageAttachmentRef
  label: string
  text: string
  type: string
}

const CONTENT_LIMIT = 240
const LABEL_LIMIT = 48
const ASSET_PREFIX = 'asset:'

export function truncateForContext(text: string, limit = CONTENT_LIMIT): string {
  return text.length <= limit ? text : `${text.slice(0, limit - 1)}...`
}

/** At most one decimal, and none that says nothing. */
const numberText = (value: number) => String(Number(value.toFixed(1)))

export function canvasContextItemForShape(editor: Editor, shape: TLShape): CanvasContextItem {
  const { id, type, x, y } = shape
  const name = shapeName(type, 'chat')
  const text = editor.getShapeUtil(shape).getText(shape) ?? ''
  const content = truncateForContext(text.trim().replace(/\s+/g, ' '))
  const bounds = editor.getShapePageBounds(shape)
  const image = imageOf(editor, shape)
  return {
    id,
    ...(image && { image }),
    label: truncateForContext(content ? `${name}: ${content}` : name, LABEL_LIMIT),
    text: [
      `Type: ${name}`,
      `ID: ${id}`,
      `Position: x ${numberText(x)}, y ${numberText(y)}`,
      `Size: ${bounds ? `${numberText(bounds.w)} x ${numberText(bounds.h)}` : 'Unknown'}`,
      ...(content ? [`Content: ${content}`] : []),
    ].join('\n'),
    type,
  }
}

function imageOf(editor: Editor, shape: TLShape): ImageAttachmentRef | undefined {
  const asset =
    shape.type === 'image' && shape.props.assetId ? editor.getAsset(shape.props.assetId) : undefined
  if (asset?.type !== 'image' || !asset.props.src?.startsWith(ASSET_PREFIX)) return undefined
  const assetRef = asset.props.src.slice(ASSET_PREFIX.length)
  if (!ASSET_ID_PATTERN.test(assetRef)) return undefined
  return {
    assetRef,
    fileName: asset.props.name || 'canvas-image',
    mediaType: asset.props.mimeType || 'image/png',
  }
}

export function sameContextItems(a: readonly CanvasContextItem[], b: readonly CanvasContextItem[]): boolean {
  return a.length === b.length && a.every((item, index) => JSON.stringify(item) === JSON.stringify(b[index]))
}

/** Undefined while the user is busy on the canvas: what was selected before stays in the context. */
export function selectedContextItems(editor: Editor): CanvasContextItem[] | undefined {
  // A table stays in use while the user turns to the chat.
  const isEditing = editor.getEditingShapeId() !== null && editor.getIsFocused()
  if (isCanvasInteractionBusy(editor) || isEditing) return undefined
  const shapes = editor
    .getSelectedShapes()
    .flatMap(shape => (shape.type === 'context-node' ? contextNodeContents(editor, shape) : [shape]))
  const distinct = new Map(shapes.map(shape => [shape.id, shape]))
  return [...distinct.values()].map(shape => canvasContextItemForShape(editor, shape))
}

/** Whether a message has brought along all words of a shape, as they are: of many it has only the first. */
export function tellsAllOf(editor: Editor, shape: TLShape, { id, text }: ContextItem): boolean {
  const words = (editor.getShapeUtil(shape).getText(shape) ?? '').trim().replace(/\s+/g, ' ')
  return id === shape.id && words.length <= CONTENT_LIMIT && text.endsWith(`\nContent: ${words}`)
}

/** The user has taken it out of the chat. What a container holds goes with the container. */
export function deselectContextItem(editor: Editor, itemId: string): void {
  const selected = editor.getSelectedShapeIds()
  const rest = selected.filter(id => id !== itemId && !editor.hasAncestor(itemId as TLShapeId, id))
  if (rest.length < selected.length) editor.setSelectedShapes(rest)
}

export function chatItemOf({ id, image, label, text }: CanvasContextItem): ContextItem {
  return { id, kind: 'canvas', ...(image && { image }), label, text }
}
