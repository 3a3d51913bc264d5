import type { Editor, TLShape, TLShapeId } from 'tldraw'
import { GEO_LABELS } from '../style/style-options.ts'

const TYPE_LABELS: Record<string, string> = {
  arrow: 'Arrow',
  blocknote: 'Document',
  component: 'design',
  'context-node': 'Context',
  'dom-component': 'Design',
  draw: 'Draw',
  embed: 'Embed',
  frame: 'Frame',
  geo: 'Shape',
  group: 'Group',
  highlight: 'Highlight',
  image: 'Image',
  'mind-elixir': 'Mind map',
  'multi-table': 'Multi-dimensional table',
  note: 'Note',
  text: 'Text',
  todo: 'Todo',
  video: 'Video',
}

export const layerTypeLabel = ({ type }: Pick<TLShape, 'type'>): string => TYPE_LABELS[type] ?? type

/** What a shape is called in the list: by its user, by what is written in it, or by what it is. */
export function layerName(shape: TLShape, writtenText: string | undefined): string {
  const text = (writtenText ?? '').replace(/\s+/g, ' ').trim()
  const frameName = shape.type === 'frame' ? shape.props.name.trim() : ''
  const given = typeof shape.meta.name === 'string' ? shape.meta.name.trim() : ''
  const geoLabel = shape.type === 'geo' ? GEO_LABELS[shape.props.geo] : undefined
  const described = geoLabel && (text ? `${geoLabel} · ${text}` : geoLabel)
  return frameName || given || described || text || layerTypeLabel(shape)
}

export type LayerLockState = 'inherited' | 'locked' | 'unlocked'

export function layerLockState(editor: Editor, id: TLShapeId): LayerLockState {
  const shape = editor.getShape(id)
  if (!shape) return 'unlocked'
  if (shape.isLocked) return 'locked'
  return editor.isShapeOrAncestorLocked(shape) ? 'inherited' : 'unlocked'
}
