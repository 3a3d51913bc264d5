/*
 * Writes style changes to shapes in a tldraw editor. Most functions take a shape's id, look the
 * shape up, choose by its type where the value is stored, mark a step in the history and then
 * write. The mark comes before the write, so that undo returns to the state before it. Shapes with
 * props of their own are changed by id, while others go through the kit's shared styles, which act
 * on the selection instead.
 */
import {
  DefaultColorStyle,
  DefaultFillStyle,
  DefaultSizeStyle,
  type Editor,
  type StyleProp,
  type TLShape,
  type TLShapeId,
} from 'tldraw'
import type { FillProps } from '../../../shared/canvas/fill-model.ts'
import {
  applyFrameFillMeta,
  NOTE_BACKGROUND_COLOR_KEY,
  NOTE_TEXT_COLOR_KEY,
  NOTE_TEXT_STYLE_KEY,
  readNoteTextStyle,
} from '../../../shared/canvas/shape-style.ts'
import type { ColorKind } from '../style/CanvasColorPicker.tsx'
import { nearestColor } from '../style/color-values.ts'
import { paletteColorNames, paletteOf } from '../style/editor-palette.ts'
import { uploadFillImage } from '../style/fill-upload.ts'
import { type LinePath, linePathProps, nearestStrokeSize, visibleOutline } from '../style/style-options.ts'
import { markStyleStep } from '../style/style-step.ts'
import { type TextStyleChange, textScaleOf, unscaledTextChange } from '../style/text-style.ts'

/** What the bar over a shape changes. Each reads the shape anew: it may have gone, or be another one, by then. */

type ShapeOf<Type extends TLShape['type']> = Extract<TLShape, { type: Type }>
/**
 * Partial, so that a write names only what changes and the rest of the props stay.
 */
export type ShapeProps<Type extends TLShape['type']> = Partial<ShapeOf<Type>['props']>

/**
 * Starts the names of the history's steps. The action that follows tells one kind of change from
 * another.
 */
const MARK = 'canvas-shape-toolbar'

function shapeOf<Type extends TLShape['type']>(
  editor: Editor,
  id: TLShapeId,
  type: Type,
): ShapeOf<Type> | undefined {
  // A shape that is gone and one of another type both give undefined, so callers need one check
  // for the two.
  const shape = editor.getShape(id)
  return shape?.type === type ? (shape as ShapeOf<Type>) : undefined
}

/**
 * Takes no id: it changes all selected shapes, and the style that the next drawn shape will have.
 */
export function applyStyle(editor: Editor, style: StyleProp<unknown>, value: string): void {
  markStyleStep(editor, `${MARK}:${style.id}`)
  editor.run(() => {
    // With another tool active, only the next shapes get the style.
    if (editor.isIn('select')) editor.setStyleForSelectedShapes(style, value)
    editor.setStyleForNextShapes(style, value)
    editor.updateInstanceState({ isChangingStyle: true })
  })
}

export function applyShapeProps<Type extends TLShape['type']>(
  editor: Editor,
  id: TLShapeId,
  type: Type,
  props: ShapeProps<Type>,
  action: string,
): void {
  // Leaves before the mark, so that a shape that is gone adds no step without a change.
  if (!shapeOf(editor, id, type)) return
  markStyleStep(editor, `${MARK}:${action}`)
  editor.updateShape({ id, props, type } as Parameters<Editor['updateShape']>[0])
}

/**
 * Notes and texts have one colour here and ignore `kind`; a geo shape keeps fill and outline
 * apart. The remaining types end in the palette, and so in the selection rather than in `id`.
 */
export function applyShapeColor(editor: Editor, id: TLShapeId, kind: ColorKind, color: string): void {
  const shape = editor.getShape(id)
  if (shape?.type === 'note') applyNoteColor(editor, id, 'color', color)
  else if (shape?.type === 'text') applyShapeProps(editor, id, 'text', { color }, 'text-fill-color')
  else if (shape?.type === 'geo' && kind === 'fill')
    applyShapeProps(editor, id, 'geo', { fillColor: color }, 'fill-color')
  else if (shape?.type === 'geo') {
    // An outline with no width would stay unseen in its new colour, so the props may bring a width
    // along: 'transparent' with width 0 turned red also gets width 2 in the usual theme.
    const props = visibleOutline(shape.props, { strokeColor: color }, editor.getCurrentTheme().strokeWidth)
    applyShapeProps(editor, id, 'geo', props, 'stroke-color')
  } else if (shape) applyPaletteColor(editor, kind, color)
}

/** The kit's own shapes have the colours of its palette and no others. */
function applyPaletteColor(editor: Editor, kind: ColorKind, color: string): void {
  // The palette has no such colour. For a fill it means the fill style 'none', with the colour
  // kept; for an outline nothing is changed.
  if (color === 'transparent') {
    if (kind === 'fill') applyStyle(editor, DefaultFillStyle, 'none')
    return
  }
  const palette = paletteOf(editor)
  applyStyle(editor, DefaultColorStyle, nearestColor(palette, color, paletteColorNames(palette)))
}

/**
 * White is none of the palette's colours for shapes. The kit draws a note that it calls black in yellow, and words that it
 * calls black have no colour of their own.
 */
const OUTSIDE_NOTES = ['black', 'white']

/** A note keeps a colour of the palette where the kit looks for it, and any other in its meta. */
export function applyNoteColor(
  editor: Editor,
  id: TLShapeId,
  prop: 'color' | 'labelColor',
  color: string,
): void {
  const note = shapeOf(editor, id, 'note')
  // The lock is checked here because the write below goes straight to the store and not through
  // `updateShape`, which passes over locked shapes.
  if (!note || editor.isShapeOrAncestorLocked(note)) return
  const key = prop === 'color' ? NOTE_BACKGROUND_COLOR_KEY : NOTE_TEXT_COLOR_KEY
  const isInPalette = !OUTSIDE_NOTES.includes(color) && paletteColorNames(paletteOf(editor)).includes(color)
  markStyleStep(editor, `${MARK}:${prop === 'color' ? 'note-background' : 'note-text-color'}`)
  // Takes the old free colour out of the meta. Left there, it would hide a palette colour written
  // to the props, since the toolbar reads the meta first. In the other case the prop keeps its old
  // value beneath the meta.
  const { [key]: _before, ...meta } = note.meta
  // The kit's own update can add to the meta, but takes nothing out.
  editor.store.update(id, () =>
    isInPalette
      ? ({ ...note, meta, props: { ...note.props, [prop]: color } } as typeof note)
      : { ...note, meta: { ...meta, [key]: color } },
  )
}

export function applyStrokeWidth(editor: Editor, id: TLShapeId, value: number): void {
  // Whole numbers from 0 up: 2.6 becomes 3, and -3 becomes 0.
  const width = Math.max(0, Math.round(value))
  const usualWidth = editor.getCurrentTheme().strokeWidth
  // A geo shape can store the exact width. Any other gets the nearest named size, measured against
  // the theme's usual width, and so does the rest of the selection.
  const geo = shapeOf(editor, id, 'geo')
  if (geo) {
    const props = visibleOutline(geo.props, { strokeWidth: width }, usualWidth)
    applyShapeProps(editor, id, 'geo', props, 'stroke-width')
  } else applyStyle(editor, DefaultSizeStyle, nearestStrokeSize(width, usualWidth))
}

export function applyLinePath(editor: Editor, id: TLShapeId, path: LinePath): void {
  const shape = editor.getShape(id)
  // The present bend is passed on, so that an arrow that is curved already can keep its curve.
  if (shape?.type === 'arrow')
    applyShapeProps(editor, id, 'arrow', linePathProps(path, shape.props.bend), 'line-path')
  // A line has no elbow: 'elbow' and 'straight' both give the spline 'line'.
  if (shape?.type === 'line')
    applyShapeProps(editor, id, 'line', { spline: path === 'curve' ? 'cubic' : 'line' }, 'line-path')
}

export function applyShapeTextProperty(
  editor: Editor,
  id: TLShapeId,
  change: TextStyleChange,
  action: string,
): void {
  const shape = editor.getShape(id)
  if (shape?.type === 'text') {
    // The size comes in as it looks and is stored without the shape's scale: 30 on a text with
    // scale 2 becomes 15.
    const props = unscaledTextChange(change, textScaleOf(shape.props))
    applyShapeProps(editor, id, 'text', props, `text-${action}`)
  }
  if (shape?.type !== 'note') return
  markStyleStep(editor, `${MARK}:note-${action}`)
  // The whole text style sits under one key, and an update replaces what a key holds. The earlier
  // properties have to be spread in, or a new weight would drop the size.
  const style = { ...readNoteTextStyle(shape), ...change }
  editor.updateShape({ id, meta: { [NOTE_TEXT_STYLE_KEY]: style }, type: 'note' })
}

/** `prefix` names the history's steps. */
export function applyFill(
  editor: Editor,
  id: TLShapeId,
  changes: FillProps,
  action: string,
  prefix?: string,
): void {
  // A geo shape holds its fill in its props, a frame in its meta. Other types are left as they
  // are, without a step in the history.
  const shape = editor.getShape(id)
  if (shape?.type === 'geo') {
    markStyleStep(editor, `${prefix ?? MARK}:${action}`)
    editor.updateShape({ id, props: changes as ShapeProps<'geo'>, type: 'geo' })
  }
  if (shape?.type === 'frame') {
    markStyleStep(editor, `${prefix ?? 'canvas-frame-toolbar'}:${action}`)
    editor.updateShape({ id, meta: applyFrameFillMeta(shape.meta, changes), type: 'frame' })
  }
}

export async function uploadFill(editor: Editor, id: TLShapeId, file: File, prefix?: string): Promise<void> {
  const changes = await uploadFillImage(editor, file)
  // The editor may have been closed during the upload. The shape is looked up after it, so one
  // deleted meanwhile is passed over. A failed upload rejects to the caller and changes nothing.
  if (!editor.isDisposed) applyFill(editor, id, changes, 'fill-image', prefix)
}

/** The kit's own way lets go of what it locks. Here it stays selected, with the way back at hand. */
export function toggleShapeLock(editor: Editor, id: TLShapeId, mark: string): void {
  const shape = editor.getShape(id)
  if (!shape) return
  // The name is used as given, without the prefix of this toolbar.
  markStyleStep(editor, mark)
  editor.updateShape({ id, isLocked: !shape.isLocked, type: shape.type })
}

/** Around its own corner at the top left, which stays where it is. */
export function resizeShapeTo(
  editor: Editor,
  id: TLShapeId,
  side: 'h' | 'w',
  value: number,
  mark = `${MARK}:resize`,
): void {
  const shape = editor.getShape(id)
  const bounds = shape && editor.getShapeGeometry(shape).bounds
  // NaN, infinity, zero and negative sizes are refused, and so is a side without length, which the
  // scale would have to divide by.
  if (!shape || !bounds || !Number.isFinite(value) || value <= 0 || bounds[side] <= 0) return
  // The bounds are in the shape's own space, so its rotation does not count. A width of 250 for a
  // shape 100 wide gives 2.5, and the other side keeps a scale of 1.
  const scale = Math.max(0.01, value) / bounds[side]
  markStyleStep(editor, mark)
  // The origin has to be a page point, so the corner goes through the page transform, which takes
  // in the shape's rotation and its parents.
  editor.resizeShape(
    id,
    { x: side === 'w' ? scale : 1, y: side === 'h' ? scale : 1 },
    { scaleOrigin: editor.getShapePageTransform(shape).applyToPoint(bounds.point) },
  )
}
