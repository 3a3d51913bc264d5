/*
 * Computes what a style toolbar shows for the one selected shape, or null when there is none to
 * stand over. The editor's state is checked first, then the shape's type and its shared styles;
 * after that small functions work out size, colours, stroke and line, and their results are merged
 * into one object. Everything here reads and nothing writes, so the result is a snapshot that has
 * to be computed again after a change.
 */
import {
  DefaultColorStyle,
  DefaultDashStyle,
  DefaultFillStyle,
  DefaultFontStyle,
  DefaultSizeStyle,
  type Editor,
  type SharedStyle,
  type StyleProp,
  type TLShape,
  type TLThemeColors,
} from 'tldraw'
import {
  frameFillColor,
  NOTE_BACKGROUND_COLOR_KEY,
  readText,
  type StrokeAlign,
  type StrokeJoin,
} from '../../../shared/canvas/shape-style.ts'
import { isCanvasInteractionBusy } from '../interaction.ts'
import { shadeOf } from '../style/color-values.ts'
import { paletteOf } from '../style/editor-palette.ts'
import {
  type Arrowhead,
  type LinePath,
  linePathKind,
  MEDIA_SHAPE_TYPES,
  strokeWidthForSize,
} from '../style/style-options.ts'
import { noteTextColor, shapeTextStyleForToolbar, type TextStyleShown } from '../style/text-style.ts'

/** What the bar shows of the one selected shape. */
export interface ShapeStyleToolbarState extends ShownColors, ShownStroke, ShownLine {
  /**
   * For this and the other shared styles, undefined means that the shape does not have the style
   * at all.
   */
  dash: SharedStyle<string> | undefined
  fill: SharedStyle<string> | undefined
  /**
   * Whether the kit's colour style applies. It can be false while `fillColor` is set, since frames
   * take their colour from elsewhere.
   */
  hasColor: boolean
  /** Page units. */
  height: number
  palette: ReturnType<typeof paletteOf>
  shape: TLShape
  size: SharedStyle<string> | undefined
  text: TextStyleShown
  width: number
}

/**
 * A colour is either a palette name or a free value. Null means that there is none to show.
 */
interface ShownColors {
  fillColor: string | null
  strokeColor: string | null
  /** Its fill and its outline have colours of their own, and any colour at all. */
  supportsIndependentColors: boolean
  /**
   * Null for shapes other than texts and notes.
   */
  textColor: string | null
}

interface ShownStroke {
  strokeAlign: StrokeAlign
  strokeJoin: StrokeJoin
  strokeWidth: number
}

/**
 * The arrowheads are null for all but arrows. `linePath` is always set, and is 'straight' where it
 * has no meaning.
 */
interface ShownLine {
  arrowheadEnd: Arrowhead | null
  arrowheadStart: Arrowhead | null
  linePath: LinePath
}

/**
 * Null stands for two cases, a style that is missing and one whose values are mixed.
 */
export const sharedStyleValue = <Value>(entry: SharedStyle<Value> | undefined): Value | null =>
  entry?.type === 'shared' ? entry.value : null

/** The shape that a bar can stand over now. */
export function selectedSingleShapeForToolbar(editor: Editor): TLShape | null {
  // Another tool, a running interaction or text being edited hides the bar, even with a shape
  // selected.
  if (!editor.isIn('select') || isCanvasInteractionBusy(editor) || editor.getEditingShapeId()) return null
  const shape = editor.getOnlySelectedShape()
  if (!shape || shape.type === 'group' || shape.type === 'context-node') return null
  // Without page bounds there is no place to put a bar.
  return editor.getSelectionPageBounds() ? shape : null
}

export function shapeStyleToolbarState(editor: Editor): ShapeStyleToolbarState | null {
  const shape = selectedSingleShapeForToolbar(editor)
  if (!shape) return null
  const styles = editor.getSharedStyles()
  // Frames and media are let in by their type, even when they have no shared styles.
  const hasStyles = styles.size > 0 || shape.type === 'frame' || MEDIA_SHAPE_TYPES.includes(shape.type)
  if (!hasStyles) return null
  const entry = (style: StyleProp<unknown>) => styles.get(style) as SharedStyle<string> | undefined
  const color = entry(DefaultColorStyle)
  const size = entry(DefaultSizeStyle)
  const theme = editor.getCurrentTheme()
  const palette = paletteOf(editor)
  // The merged parts have no keys in common, so their order does not matter.
  return {
    ...geoBoundsOf(editor, shape),
    ...shapeColorsForToolbar(shape, sharedStyleValue(color), palette),
    ...shapeStrokeForToolbar(shape, sharedStyleValue(size), theme.strokeWidth),
    ...lineStyleForToolbar(shape),
    dash: entry(DefaultDashStyle),
    fill: entry(DefaultFillStyle),
    hasColor: color !== undefined,
    palette,
    shape,
    size,
    text: shapeTextStyleForToolbar(shape, sharedStyleValue(entry(DefaultFontStyle)), theme),
  }
}

function geoBoundsOf(editor: Editor, { props }: TLShape): { height: number; width: number } {
  // `growY` is height added to `h`, so h 50 with growY 20 shows as 70.
  const { growY = 0, h, w } = props as { growY?: number; h?: number; w?: number }
  // These are the shape's own sides, whatever its rotation. A shape without both sides above zero
  // falls back to the selection's page bounds, which are upright and so grow when it is rotated.
  if (w && h && w > 0 && h > 0) return { height: Math.max(0.01, h + growY), width: w }
  const { height = 0, width = 0 } = editor.getSelectionPageBounds() ?? {}
  return { height, width }
}

/**
 * `shared` is the kit's colour style, and is used for the types that have no branch of their own.
 */
function shapeColorsForToolbar(shape: TLShape, shared: string | null, palette: TLThemeColors): ShownColors {
  const plain = { supportsIndependentColors: false, textColor: null }
  if (shape.type === 'frame') {
    // A frame has one colour, which stands for both fill and outline.
    const color = frameFillColor(shape)
    return { ...plain, fillColor: color, strokeColor: color }
  }
  if (shape.type === 'text') {
    // The fill of a text is the colour of its words, so the same value appears twice. An outline
    // that was never set is transparent.
    const { color, strokeColor = 'transparent' } = shape.props
    return { fillColor: color, strokeColor, supportsIndependentColors: true, textColor: color }
  }
  if (shape.type === 'note') {
    const { meta, props } = shape
    // As it looks: the kit draws notes in a paler tone than their colour has elsewhere, and black ones in yellow.
    const color = readText(meta, NOTE_BACKGROUND_COLOR_KEY) ?? shadeOf(palette, props.color, 'noteFill')
    return { ...plain, fillColor: color, strokeColor: color, textColor: noteTextColor(palette, shape) }
  }
  if (shape.type === 'geo') {
    // Missing colours fall back to the kit's `color`. With `color` 'blue' and only `fillColor` set
    // to '#333333', the fill shows #333333 and the outline blue.
    const { color, fillColor = color, strokeColor = color } = shape.props
    return { fillColor, strokeColor, supportsIndependentColors: true, textColor: null }
  }
  return { ...plain, fillColor: shared, strokeColor: shared }
}

function shapeStrokeForToolbar(shape: TLShape, size: string | null, baseWidth: number): ShownStroke {
  // 'm' stands in where the shape has no size style or no single value for it.
  const width = strokeWidthForSize((size ?? 'm') as 'm', baseWidth)
  if (shape.type !== 'geo' && shape.type !== 'text')
    return { strokeAlign: 'center', strokeJoin: 'miter', strokeWidth: width }
  // Without a width of its own, a geo shape is as thick as its size style says, while a text has
  // no outline.
  const { strokeAlign = 'center', strokeWidth = shape.type === 'geo' ? width : 0 } = shape.props
  // Only a geo shape has its join read. A text, or a geo shape without one, gets 'miter', and a
  // negative width shows as 0.
  return {
    strokeAlign: strokeAlign as StrokeAlign,
    strokeJoin: ((shape.type === 'geo' && shape.props.strokeJoin) || 'miter') as StrokeJoin,
    strokeWidth: Math.max(0, strokeWidth),
  }
}

function lineStyleForToolbar(shape: TLShape): ShownLine {
  if (shape.type === 'arrow') {
    const { arrowheadEnd, arrowheadStart } = shape.props
    return {
      arrowheadEnd: arrowheadEnd as Arrowhead,
      arrowheadStart: arrowheadStart as Arrowhead,
      linePath: linePathKind(shape.props),
    }
  }
  // Of the splines, only 'cubic' counts as a curve; any other shows as straight.
  const isCurve = shape.type === 'line' && shape.props.spline === 'cubic'
  return { arrowheadEnd: null, arrowheadStart: null, linePath: isCurve ? 'curve' : 'straight' }
}
