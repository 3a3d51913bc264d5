/*
 * Holds the choices that the style controls offer, and the small rules that translate between a
 * choice and the values behind it. The option lists pair a label with a stored value and also set
 * the order of display. Some choices have no stored value of their own: a stroke size, line path
 * or aspect ratio is worked out from numbers, and helpers beside the lists turn the choice back
 * into such numbers. The functions are pure and return partial changes or plain values, so
 * applying them is up to the caller.
 */
import type { FrameFillType, ImageFitMode } from '../../../shared/canvas/fill-model.ts'
import type {
  StrokeAlign,
  StrokeDash,
  StrokeJoin,
  TextAlignment,
} from '../../../shared/canvas/shape-style.ts'

/** What bars and panels offer, by the names that people see. */

export interface StyleOption<Value extends string = string> {
  label: string
  value: Value
}

type Options<Value extends string> = readonly StyleOption<Value>[]

const FONT_LABELS: Record<string, string> = { draw: 'Draw', mono: 'Mono', sans: 'Inter', serif: 'Serif' }

/**
 * An unlisted font shows its own name. `hasOwn` keeps a name such as "constructor" from finding an
 * inherited member.
 */
export const fontOptionLabel = (font: string): string =>
  Object.hasOwn(FONT_LABELS, font) ? FONT_LABELS[font]! : font

export const FONT_SIZES = [
  8, 10, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 48, 56, 64, 72, 80, 96, 120, 144,
] as const

export const FONT_WEIGHT_OPTIONS: Options<string> = [
  { label: 'Light', value: '300' },
  { label: 'Regular', value: '400' },
  { label: 'Medium', value: '500' },
  { label: 'Semibold', value: '600' },
  { label: 'Bold', value: '700' },
]

export const TEXT_ALIGN_OPTIONS: Options<TextAlignment> = [
  { label: 'Left', value: 'start' },
  { label: 'Center', value: 'middle' },
  { label: 'Right', value: 'end' },
]

export const LIST_ALIGN_REASON = 'List text only supports left alignment'

export type StrokeSize = 'l' | 'm' | 's' | 'xl'

/**
 * Runs from thin to thick, which `nearestStrokeSize` relies on when two sizes are equally near.
 */
export const STROKE_SIZE_OPTIONS: Options<StrokeSize> = [
  { label: 'Thin', value: 's' },
  { label: 'Medium', value: 'm' },
  { label: 'Thick', value: 'l' },
  { label: 'Extra thick', value: 'xl' },
]

/** In the small pictures of lines. */
export const STROKE_WIDTH_BY_SIZE: Record<StrokeSize, number> = { s: 1.25, m: 2, l: 3, xl: 4.5 }

/**
 * Multiples of a base width: with a base of 2 the sizes are 2, 3.5, 5 and 10.
 */
const STROKE_SIZE_FACTORS: Record<StrokeSize, number> = { s: 1, m: 1.75, l: 2.5, xl: 5 }

export const strokeWidthForSize = (size: StrokeSize, base: number): number => base * STROKE_SIZE_FACTORS[size]

/**
 * With a base of 2, a width of 4 is 0.5 away from 3.5 and 1 away from 5, so it gives `m`. The
 * strict comparison keeps the earlier size on a tie: 7.5 lies 2.5 from both 5 and 10, and gives
 * `l`.
 */
export function nearestStrokeSize(width: number, base: number): StrokeSize {
  const distance = (size: StrokeSize) => Math.abs(strokeWidthForSize(size, base) - width)
  return STROKE_SIZE_OPTIONS.map(({ value }) => value).reduce((best, size) =>
    distance(size) < distance(best) ? size : best,
  )
}

interface Outline {
  strokeColor?: string
  strokeWidth?: number
}

/** An outline needs a colour and a width to be seen. Whoever gives it one of them gets the other, too. */
export function visibleOutline(
  now: Outline & { color: string },
  change: Outline,
  usualWidth: number,
): Outline {
  // What the outline would be after the change, whose values win over the present ones.
  const { strokeColor, strokeWidth } = { ...now, ...change }
  // A width above zero on a transparent outline brings in the shape's own colour. A width of 0 is
  // falsy, so removing an outline adds no colour.
  if (change.strokeWidth && strokeColor === 'transparent') return { ...change, strokeColor: now.color }
  const isColored = change.strokeColor !== undefined && change.strokeColor !== 'transparent'
  // Only a width of exactly 0 is replaced. With a usual width of 2, choosing red for a zero-width
  // outline returns red and 2; an outline 5 wide keeps its width, and the change is returned
  // untouched.
  return isColored && strokeWidth === 0 ? { ...change, strokeWidth: usualWidth } : change
}

export const DASH_OPTIONS: Options<StrokeDash> = [
  { label: 'Solid', value: 'solid' },
  { label: 'Dashed', value: 'dashed' },
  { label: 'Dotted', value: 'dotted' },
]

/** The kit's hand-drawn line isn't offered, and counts as a solid one. */
export const shownDash = (dash: string | null | undefined): StrokeDash =>
  dash === 'dashed' || dash === 'dotted' ? dash : 'solid'

/**
 * Not stored as such: `straight` and `curve` are both of kind `arc` and differ only in their bend.
 */
export type LinePath = 'curve' | 'elbow' | 'straight'

export const LINE_PATH_OPTIONS: Options<LinePath> = [
  { label: 'Straight', value: 'straight' },
  { label: 'Elbow', value: 'elbow' },
  { label: 'Curve', value: 'curve' },
]

/**
 * A bend of this size or less, to either side, counts as straight.
 */
const LEAST_BEND = 0.01
const NEW_BEND = 20

const isBent = (bend: number) => Math.abs(bend) > LEAST_BEND

/**
 * The kind is asked first, so an elbow stays an elbow whatever its bend.
 */
export function linePathKind({ bend = 0, kind }: { bend?: number; kind?: string }): LinePath {
  if (kind === 'elbow') return 'elbow'
  return isBent(bend) ? 'curve' : 'straight'
}

/** What an arrow gets to run this way. One that is bent already stays as it is. */
export function linePathProps(path: LinePath, bend = 0): { bend?: number; kind: 'arc' | 'elbow' } {
  if (path === 'elbow') return { kind: 'elbow' }
  if (path === 'straight') return { bend: 0, kind: 'arc' }
  // A bend of -35 is kept with its direction, while 0 becomes 20. Without that, a straight arrow
  // set to `curve` would still read as straight.
  return { bend: isBent(bend) ? bend : NEW_BEND, kind: 'arc' }
}

export type Arrowhead = 'arrow' | 'bar' | 'diamond' | 'dot' | 'none' | 'triangle'

export const ARROWHEAD_OPTIONS: Options<Arrowhead> = [
  { label: 'None', value: 'none' },
  { label: 'Arrow', value: 'arrow' },
  { label: 'Triangle', value: 'triangle' },
  { label: 'Dot', value: 'dot' },
  { label: 'Diamond', value: 'diamond' },
  { label: 'Bar', value: 'bar' },
]

export const STROKE_ALIGN_OPTIONS: Options<StrokeAlign> = [
  { label: 'Outside', value: 'outside' },
  { label: 'Center', value: 'center' },
  { label: 'Inside', value: 'inside' },
]

export const STROKE_JOIN_OPTIONS: Options<StrokeJoin> = [
  { label: 'Miter', value: 'miter' },
  { label: 'Round', value: 'round' },
  { label: 'Bevel', value: 'bevel' },
]

/**
 * `ratio` is width divided by height. Two entries share the label "Portrait", so only `value`
 * tells them apart.
 */
export const FRAME_ASPECT_RATIOS = [
  { label: 'Square', ratio: 1, value: '1:1' },
  { label: 'Landscape', ratio: 4 / 3, value: '4:3' },
  { label: 'Portrait', ratio: 3 / 4, value: '3:4' },
  { label: 'Widescreen', ratio: 16 / 9, value: '16:9' },
  { label: 'Portrait', ratio: 9 / 16, value: '9:16' },
] as const

export const CUSTOM_ASPECT_RATIO = 'custom'
/**
 * Leaves room for rounded sizes: 802 by 600 is 0.0033 off 4:3 and still matches, while 810 by 600
 * is 0.0167 off and counts as custom.
 */
const RATIO_TOLERANCE = 0.005

export function aspectRatioValue(w: number, h: number): string {
  // A side of zero or less skips the search, so nothing is divided by zero and the answer is
  // `custom`.
  const preset =
    w > 0 && h > 0 && FRAME_ASPECT_RATIOS.find(({ ratio }) => Math.abs(w / h - ratio) <= RATIO_TOLERANCE)
  return preset ? preset.value : CUSTOM_ASPECT_RATIO
}

export const heightFromAspectRatio = (w: number, ratio: number): number => w / ratio

export const GRADIENT_KIND_OPTIONS: Options<FrameFillType> = [
  { label: 'Linear', value: 'linear-horizontal' },
  { label: 'Radial', value: 'radial' },
]

export const IMAGE_FIT_OPTIONS: Options<ImageFitMode> = [
  { label: 'Fit', value: 'fit' },
  { label: 'Fill', value: 'fill' },
  { label: 'Stretch', value: 'stretch' },
]

/**
 * `fill` has no entry here and gets `cover` from the fallback below, as does an unknown mode.
 */
const BACKGROUND_SIZES: Record<string, string> = { fit: 'contain', stretch: '100% 100%' }

export const imageFitToBackgroundSize = (fit: string): string => BACKGROUND_SIZES[fit] ?? 'cover'

/**
 * `key` reads the value from the image settings and `prop` names it in a change. `as const` keeps
 * both as literal types, so `key` can index the settings.
 */
export const IMAGE_ADJUSTMENTS = [
  { key: 'exposure', label: 'Exposure', prop: 'fillImageExposure' },
  { key: 'contrast', label: 'Contrast', prop: 'fillImageContrast' },
  { key: 'saturation', label: 'Saturation', prop: 'fillImageSaturation' },
  { key: 'temperature', label: 'Temperature', prop: 'fillImageTemperature' },
  { key: 'tint', label: 'Tint', prop: 'fillImageTint' },
  { key: 'highlights', label: 'Highlights', prop: 'fillImageHighlights' },
  { key: 'shadows', label: 'Shadows', prop: 'fillImageShadows' },
] as const

/** Nothing but their size can be set in the bar. */
export const MEDIA_SHAPE_TYPES: readonly string[] = ['bookmark', 'embed', 'image', 'video']

export const GEO_LABELS: Record<string, string> = {
  'arrow-down': 'Down Arrow',
  'arrow-left': 'Left Arrow',
  'arrow-right': 'Right Arrow',
  'arrow-up': 'Up Arrow',
  'check-box': 'Checkbox',
  cloud: 'Cloud',
  diamond: 'Diamond',
  ellipse: 'Ellipse',
  heart: 'Heart',
  hexagon: 'Hexagon',
  octagon: 'Octagon',
  oval: 'Oval',
  pentagon: 'Pentagon',
  rectangle: 'Rectangle',
  rhombus: 'Rhombus',
  'rhombus-2': 'Rhombus 2',
  star: 'Star',
  trapezoid: 'Trapezoid',
  triangle: 'Triangle',
  'x-box': 'X Box',
}

/**
 * A form without a label is called "Shape".
 */
export const geoLabel = (geo: string): string => GEO_LABELS[geo] ?? 'Shape'
