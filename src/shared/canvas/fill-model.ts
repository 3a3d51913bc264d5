/**
 * What frames and geometric shapes are filled with: a colour, a gradient or a picture. A geometric shape keeps it in its
 * props, a frame in its meta (`shape-style.ts`). Every reader makes do with whatever is stored.
 */

export const FRAME_FILL_TYPES = [
  'color',
  'linear-horizontal',
  'linear-vertical',
  'linear-diagonal',
  'radial',
  'image',
] as const
/**
 * Derived from the list, so that a type added there reaches both this union and the check in
 * `isFrameFillType`.
 */
export type FrameFillType = (typeof FRAME_FILL_TYPES)[number]
export type GradientFillType = Exclude<FrameFillType, 'color' | 'image'>

export const IMAGE_FIT_MODES = ['fit', 'fill', 'stretch'] as const
export type ImageFitMode = (typeof IMAGE_FIT_MODES)[number]

/**
 * The stored form. Members with a fixed choice of words are plain strings here, because any text
 * may have been stored; `resolveShapeFill` and `readFillImageAdjustments` narrow them and fill the
 * gaps.
 */
export interface FillProps {
  assetId?: string
  /** The kit's fill style: `none` switches every fill off. */
  fill?: string
  fillColor?: string
  fillGradientEnd?: string
  fillGradientRotation?: number
  fillGradientStart?: string
  /** JSON text of the stops. */
  fillGradientStops?: string
  fillImageAssetId?: string
  fillImageContrast?: number
  fillImageExposure?: number
  fillImageFit?: string
  fillImageHighlights?: number
  fillImageRotation?: number
  fillImageSaturation?: number
  fillImageShadows?: number
  fillImageTemperature?: number
  fillImageTint?: number
  fillType?: string
}

export interface GradientStop {
  color: string
  id: string
  /** Percent of the way. */
  offset: number
  /** In percent. */
  opacity: number
}

export type QuarterTurn = 0 | 90 | 180 | 270

export interface ShapeFill {
  type: FrameFillType
  gradientEnd: string
  gradientRotation: QuarterTurn
  gradientStart: string
  /** At least one. */
  gradientStops: GradientStop[]
  imageAssetId: string | null
}

export interface FillImageAdjustments {
  contrast: number
  exposure: number
  fit: ImageFitMode
  highlights: number
  rotation: QuarterTurn
  saturation: number
  shadows: number
  temperature: number
  tint: number
}

const GRADIENT_START = '#2563EB'
const GRADIENT_END = '#8B5CF6'

export function isFrameFillType(value: unknown): value is FrameFillType {
  return FRAME_FILL_TYPES.includes(value as FrameFillType)
}

export function isGradientFillType(value: unknown): value is GradientFillType {
  return isFrameFillType(value) && value !== 'color' && value !== 'image'
}

export function isImageFitMode(value: unknown): value is ImageFitMode {
  return IMAGE_FIT_MODES.includes(value as ImageFitMode)
}

/**
 * NaN has to stop here: `Math.min` and `Math.max` would pass it on through every clamp.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

export function clampNumber(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value))
}

export const clampPercent = (value: number): number => clampNumber(value, 0, 100)

/**
 * Whatever is no finite number counts as 0, which leaves the picture as it is.
 */
export function clampAdjustment(value: unknown): number {
  return isNumber(value) ? clampNumber(value, -100, 100) : 0
}

/** The nearest quarter turn, halves upwards. */
export function normalizeQuarterTurn(value: unknown): QuarterTurn {
  if (!isNumber(value)) return 0
  // The remainder of a negative number is negative in JavaScript, so 4 is added before the second
  // one. -90 gives -1, then 3, then 270; 450 gives 5, then 1, then 90; 45 rounds up to 90.
  return ((((Math.round(value / 90) % 4) + 4) % 4) * 90) as QuarterTurn
}

export function resolveShapeFill(props: FillProps): ShapeFill {
  // `none` wins over a stored type and picture: the type falls back to `color` and the picture to
  // null. The gradient members are still read, so they are filled in whatever the type.
  const isOff = props.fill === 'none'
  return {
    type: !isOff && isFrameFillType(props.fillType) ? props.fillType : 'color',
    gradientEnd: props.fillGradientEnd ?? GRADIENT_END,
    gradientRotation: normalizeQuarterTurn(props.fillGradientRotation),
    gradientStart: props.fillGradientStart ?? GRADIENT_START,
    gradientStops: readGradientStops(props),
    imageAssetId: isOff ? null : (props.assetId ?? props.fillImageAssetId ?? null),
  }
}

export function readGradientStops(props: FillProps): GradientStop[] {
  const stored = parseStops(props.fillGradientStops)
  // Sorting in place touches nothing stored, since `parseStops` builds a new array for each call.
  // Without a usable stop, the start and end colours become a pair at 0 and 100, which keeps the
  // list from being empty.
  if (stored.length > 0) return stored.sort(compareStopOffsets)
  return [
    { color: props.fillGradientStart ?? GRADIENT_START, id: 'start', offset: 0, opacity: 100 },
    { color: props.fillGradientEnd ?? GRADIENT_END, id: 'end', offset: 100, opacity: 100 },
  ]
}

function parseStops(text: unknown): GradientStop[] {
  if (typeof text !== 'string') return []
  let values: unknown
  try {
    values = JSON.parse(text)
  } catch {
    return []
  }
  if (!Array.isArray(values)) return []
  // Stops are judged one by one, so a broken one is dropped and the others remain. A made-up ID
  // counts the dropped ones too: after a leading null, the next stop without an ID becomes
  // `gradient-stop-1`.
  return values.flatMap((value: Partial<GradientStop> | null, index) => {
    if (typeof value?.color !== 'string' || !isNumber(value.offset)) return []
    const { color, id, offset, opacity } = value
    return {
      color,
      id: typeof id === 'string' ? id : `gradient-stop-${index}`,
      offset: clampPercent(offset),
      opacity: isNumber(opacity) ? clampPercent(opacity) : 100,
    }
  })
}

/**
 * Stops with the same offset keep their order, because the sort is stable.
 */
export const compareStopOffsets = (a: GradientStop, b: GradientStop): number => a.offset - b.offset

/** As it is stored, its members in this order. */
export function normalizeGradientStop({ color, id, offset, opacity }: GradientStop): GradientStop {
  // Rounding is for storing only: 33.6 becomes 34 here, while `parseStops` would leave it at 33.6.
  return { color, id, offset: clampPercent(Math.round(offset)), opacity: clampPercent(Math.round(opacity)) }
}

/** What a shape gets when the stops of its gradient change. */
export function gradientStopsChange(type: GradientFillType, stops: readonly GradientStop[]): FillProps {
  // `map` makes a new array, so the caller's list keeps its order. Stops at 80 and 20 are stored
  // as 20 and 80, and the colour at 20 becomes the start colour. An empty list leaves both colours
  // undefined and stores `[]`, which `readGradientStops` answers with its default pair.
  const sorted = stops.map(normalizeGradientStop).sort(compareStopOffsets)
  return {
    fill: 'solid',
    fillGradientEnd: sorted.at(-1)?.color,
    fillGradientStart: sorted[0]?.color,
    fillGradientStops: JSON.stringify(sorted),
    fillType: type,
  }
}

export interface GradientVector {
  x1: string
  x2: string
  y1: string
  y2: string
}

/** Where a linear gradient begins and ends in the box of its shape. */
export function gradientVector(type: FrameFillType, rotation: unknown = 0): GradientVector {
  let from = { x: 0, y: 0 }
  // Horizontal ends at (100, 0) and vertical at (0, 100). Every other type, `radial` and `color`
  // included, gets the diagonal to (100, 100).
  let to = { x: type === 'linear-vertical' ? 0 : 100, y: type === 'linear-horizontal' ? 0 : 100 }
  // A quarter turn clockwise about the centre of the box, with y pointing down. A horizontal
  // gradient turned by 90 goes from (100, 0) to (100, 100), so it runs from top to bottom.
  const turn = ({ x, y }: typeof from) => ({ x: 100 - y, y: x })
  for (let turned = 0; turned < normalizeQuarterTurn(rotation); turned += 90) {
    from = turn(from)
    to = turn(to)
  }
  return { x1: `${from.x}%`, x2: `${to.x}%`, y1: `${from.y}%`, y2: `${to.y}%` }
}

/**
 * Missing or unusable values become neutral ones: 0 for the adjustments, no turn, and `fill` for
 * the fit.
 */
export function readFillImageAdjustments(props: FillProps): FillImageAdjustments {
  return {
    contrast: clampAdjustment(props.fillImageContrast),
    exposure: clampAdjustment(props.fillImageExposure),
    fit: isImageFitMode(props.fillImageFit) ? props.fillImageFit : 'fill',
    highlights: clampAdjustment(props.fillImageHighlights),
    rotation: normalizeQuarterTurn(props.fillImageRotation),
    saturation: clampAdjustment(props.fillImageSaturation),
    shadows: clampAdjustment(props.fillImageShadows),
    temperature: clampAdjustment(props.fillImageTemperature),
    tint: clampAdjustment(props.fillImageTint),
  }
}

/** The adjustments as a CSS filter. */
export function imageAdjustmentsCss(settings: Omit<FillImageAdjustments, 'fit' | 'rotation'>): string {
  const { contrast, exposure, highlights, saturation, shadows, temperature, tint } = settings
  // CSS rejects a filter with a negative amount in these functions. Exposure, highlights and
  // shadows at -100 each would make a brightness of -2, which becomes 0.
  const atLeastZero = (value: number) => Math.max(0, value)
  // Exposure 20, highlights 10 and shadows -5 add up to `brightness(1.25)`. Temperature works in
  // two ways: 50 gives `sepia(0.25)`, while -50 gives no sepia and takes 25 degrees from the hue,
  // so a tint of 10 ends at -15deg.
  return [
    `brightness(${atLeastZero(1 + (exposure + highlights + shadows) / 100)})`,
    `contrast(${atLeastZero(1 + contrast / 100)})`,
    `saturate(${atLeastZero(1 + saturation / 100)})`,
    `sepia(${atLeastZero(temperature / 200)})`,
    `hue-rotate(${tint + Math.min(0, temperature) / 2}deg)`,
  ].join(' ')
}

/**
 * `slice` covers the box and crops what sticks out, `meet` shows the whole picture, and `none`
 * gives up its proportions. The `Record` type demands a rule for each fit mode.
 */
const ASPECT_RULES: Record<ImageFitMode, string> = {
  fill: 'xMidYMid slice',
  fit: 'xMidYMid meet',
  stretch: 'none',
}

export const fitToPreserveAspectRatio = (fit: ImageFitMode): string => ASPECT_RULES[fit]
