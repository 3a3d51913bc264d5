import type { Editor, TLShape, TLShapeId } from 'tldraw'
import { shapeName } from '../shape-names.ts'
import { GEO_LABELS } from '../style/style-options.ts'

export const layerTypeLabel = ({ type }: Pick<TLShape, 'type'>): string => shapeName(type, 'layers')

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
