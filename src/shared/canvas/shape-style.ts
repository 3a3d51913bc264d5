/*
 * Reads and writes the looks of frames, pictures and notes that are kept in a shape's meta. Each
 * reader goes through a few small helpers that check the type of the stored value and replace what
 * is missing or unusable by a default. For fills, a frame's meta is translated into the props of a
 * geometric shape, so that the shared fill model resolves both; `applyFrameFillMeta` is the way
 * back and uses the same table of keys. Writers answer a meta object and leave the one they are
 * given unchanged.
 */
import { isRecord } from '../unknown-values.ts'
import {
  clampNumber,
  type FillImageAdjustments,
  type FillProps,
  readFillImageAdjustments,
  resolveShapeFill,
  type ShapeFill,
} from './fill-model.ts'

/**
 * Frames, pictures and notes have fixed props in the canvas kit. What this application styles beyond them stands in the
 * meta of the shape, under these keys. Ranges hold when a value is read; what is stored stays as it is.
 */

type Meta = object

/** A frame, picture or note as the kit stores it, as far as its looks go. */
export interface StyledShape {
  meta: Meta
  props: { color?: string; h?: number; w?: number }
}

export const FRAME_COLOR_KEY = 'corvana:frameColor'
export const FRAME_CORNER_RADIUS_KEY = 'corvana:frameCornerRadius'
export const FRAME_STROKE_COLOR_KEY = 'corvana:frameStrokeColor'
export const FRAME_STROKE_WIDTH_KEY = 'corvana:frameStrokeWidth'
export const FRAME_STROKE_ALIGN_KEY = 'corvana:frameStrokeAlign'
export const FRAME_STROKE_DASH_KEY = 'corvana:frameStrokeDash'
export const FRAME_STROKE_JOIN_KEY = 'corvana:frameStrokeJoin'
export const IMAGE_CORNER_RADIUS_KEY = 'corvana:imageCornerRadius'
export const IMAGE_FILTER_KEY = 'corvana:imageFilter'
export const NOTE_BACKGROUND_COLOR_KEY = 'corvana:note-background-color'
export const NOTE_TEXT_COLOR_KEY = 'corvana:note-text-color'
export const NOTE_TEXT_STYLE_KEY = 'corvana:note-text-style'

function read(meta: Meta, key: string): unknown {
  return (meta as Record<string, unknown>)[key]
}

/**
 * Other types are not converted: a stored number counts as missing, and the caller's default
 * applies.
 */
export function readText(meta: Meta, key: string): string | undefined {
  const value = read(meta, key)
  return typeof value === 'string' ? value : undefined
}

/**
 * NaN and the infinities count as missing too, so callers can calculate with the result without
 * checking it again.
 */
export function readNumber(meta: Meta, key: string): number | undefined {
  const value = read(meta, key)
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

/**
 * The first of `values` is what a missing or unknown value becomes, so the order of the lists
 * passed here matters: whoever puts another value first changes how shapes without a setting look.
 */
function readOneOf<Value extends string>(meta: Meta, key: string, values: readonly Value[]): Value {
  const value = read(meta, key) as Value
  return values.includes(value) ? value : values[0]!
}

/**
 * The colour in the meta goes before the kit's own `color` prop, which still counts for frames
 * that were never given one here.
 */
export const frameFillColor = ({ meta, props }: StyledShape): string =>
  readText(meta, FRAME_COLOR_KEY) ?? props.color ?? 'black'

export type FillTone = 'light' | 'medium' | 'strong'

export const frameFillTone = ({ meta }: StyledShape): FillTone =>
  readOneOf(meta, 'corvana:frameFillTone', ['medium', 'light', 'strong'])

export const frameStrokeWidth = ({ meta }: StyledShape): number =>
  Math.max(0, readNumber(meta, FRAME_STROKE_WIDTH_KEY) ?? 1)

export type StrokeAlign = 'center' | 'inside' | 'outside'
export type StrokeJoin = 'bevel' | 'miter' | 'round'
export type StrokeDash = 'dashed' | 'dotted' | 'solid'

export const frameStrokeAlign = ({ meta }: StyledShape): StrokeAlign =>
  readOneOf(meta, FRAME_STROKE_ALIGN_KEY, ['center', 'outside', 'inside'])

export const frameStrokeDash = ({ meta }: StyledShape): StrokeDash =>
  readOneOf(meta, FRAME_STROKE_DASH_KEY, ['solid', 'dashed', 'dotted'])

export const frameStrokeJoin = ({ meta }: StyledShape): StrokeJoin =>
  readOneOf(meta, FRAME_STROKE_JOIN_KEY, ['miter', 'round', 'bevel'])

/** No corner can be rounder than half of the shorter side. */
export function largestCornerRadius({ h = 0, w = 0 }: { h?: number; w?: number }): number {
  // A 100 by 60 shape allows 30. A side that is missing counts as 0 and a negative one is caught
  // by the outer limit, so the result never falls below 0.
  return Math.max(0, Math.min(w, h) / 2)
}

/**
 * The limit follows the present size, while the stored radius stays: 40 is drawn as 30 on a frame
 * 60 high, and as 40 again once both sides reach 80.
 */
export const frameCornerRadiusOf = ({ meta, props }: StyledShape): number =>
  clampNumber(readNumber(meta, FRAME_CORNER_RADIUS_KEY) ?? 0, 0, largestCornerRadius(props))

/**
 * Only a stored `true` counts; other truthy values, such as 1 or 'true', leave the glow off.
 */
export const isFrameBorderGlowing = ({ meta }: StyledShape): boolean =>
  read(meta, 'corvana:frameBorderGlow') === true

export const isFrameBorderGlowFading = ({ meta }: StyledShape): boolean =>
  read(meta, 'corvana:frameBorderGlowFading') === true

/** Where a frame keeps each setting of its fill. */
const FRAME_FILL_KEYS = {
  fillGradientEnd: 'corvana:frameFillGradientEnd',
  fillGradientRotation: 'corvana:frameFillGradientRotation',
  fillGradientStart: 'corvana:frameFillGradientStart',
  fillGradientStops: 'corvana:frameFillGradientStops',
  fillImageAssetId: 'corvana:frameFillImageAssetId',
  fillImageContrast: 'corvana:frameFillImageContrast',
  fillImageExposure: 'corvana:frameFillImageExposure',
  fillImageFit: 'corvana:frameFillImageFit',
  fillImageHighlights: 'corvana:frameFillImageHighlights',
  fillImageRotation: 'corvana:frameFillImageRotation',
  fillImageSaturation: 'corvana:frameFillImageSaturation',
  fillImageShadows: 'corvana:frameFillImageShadows',
  fillImageTemperature: 'corvana:frameFillImageTemperature',
  fillImageTint: 'corvana:frameFillImageTint',
  fillType: 'corvana:frameFillType',
} as const satisfies Partial<Record<keyof FillProps, string>>

/**
 * Decides by the end of a prop's name whether it is read as a number or as text. A new numeric
 * setting in `FRAME_FILL_KEYS` has to match here, or `readText` will drop its value.
 */
const NUMERIC_FILL_PROPS = /Rotation$|Exposure$|Contrast$|Saturation$|Temperature$|Tint$|Highlights$|Shadows$/

/**
 * Builds the props that a geometric shape with the same fill would have. `fill` is set to 'solid'
 * because a frame stores no such setting, and the fill model treats 'none' as switched off.
 */
export function frameMetaToFillProps(frame: StyledShape): FillProps {
  const props: Record<string, unknown> = { fill: 'solid', fillColor: frameFillColor(frame) }
  for (const [name, key] of Object.entries(FRAME_FILL_KEYS)) {
    const value = (NUMERIC_FILL_PROPS.test(name) ? readNumber : readText)(frame.meta, key)
    // Unusable values are left out rather than passed on, so that the fill model puts its own
    // defaults in their place.
    if (value !== undefined) props[name] = value
  }
  return props
}

export const frameFillSpec = (frame: StyledShape): ShapeFill => resolveShapeFill(frameMetaToFillProps(frame))

export const frameImageAdjustments = (frame: StyledShape): FillImageAdjustments =>
  readFillImageAdjustments(frameMetaToFillProps(frame))

/** A new frame is white, unless it brings a colour. */
export function withDefaultFrameColor<Given extends Meta>(meta: Given): Given {
  // A colour that is not text counts as none and is replaced. With a usable one, the very same
  // object comes back.
  return readText(meta, FRAME_COLOR_KEY) === undefined ? { ...meta, [FRAME_COLOR_KEY]: 'white' } : meta
}

/** The meta of a frame whose fill changes as a geometric shape's props would. */
export function applyFrameFillMeta<Given extends Meta>(meta: Given, changes: FillProps): Given {
  // Works on a copy, so keys that have nothing to do with fills are carried over and the given
  // meta stays as it was.
  const next = { ...meta } as Record<string, unknown>
  if (typeof changes.fillColor === 'string') next[FRAME_COLOR_KEY] = changes.fillColor
  for (const [name, key] of Object.entries(FRAME_FILL_KEYS)) {
    // Changes name the picture `assetId`, as geometric shapes do, while the frame's table calls it
    // `fillImageAssetId`. A `fillImageAssetId` among the changes is therefore not looked at.
    const value = changes[name === 'fillImageAssetId' ? 'assetId' : (name as keyof FillProps)]
    // What a change doesn't mention keeps its stored value, so settings of a gradient outlast a
    // switch to a plain colour.
    if (value === undefined) continue
    // A plain frame needs no word that it is plain.
    if (name === 'fillType' && value === 'color' && next[key] === undefined) continue
    // This also stores 'color' once another type is there, since the frame would otherwise keep
    // its gradient or picture.
    next[key] = value
  }
  return next as Given
}

/**
 * Short forms, names and colours with an alpha channel don't match; `shadeFrameColor` cuts out
 * pairs of digits at fixed places and would misread them.
 */
const HEX_COLOR = /^#[\da-f]{6}$/i

/** Light is on the way to white, strong on the way to black. Only colours of six digits have tones. */
export function shadeFrameColor(color: string, tone: FillTone): string {
  if (tone === 'medium' || !HEX_COLOR.test(color)) return color
  const [target, share] = tone === 'light' ? [255, 0.4] : [0, 0.25]
  const channels = [1, 3, 5].map(start => Number.parseInt(color.slice(start, start + 2), 16))
  // Each channel goes a share of its way to the target: 235 becomes 235 + 20 × 0.4 = 243 when
  // light, and 235 - 235 × 0.25 ≈ 176 when strong.
  const shaded = channels.map(channel => Math.round(channel + (target - channel) * share))
  // Channels below 16 have a single hex digit and need the zero in front, or the colour would come
  // out too short.
  return `#${shaded.map(channel => channel.toString(16).padStart(2, '0')).join('')}`
}

/**
 * 'none' has to stay first, because `readOneOf` falls back to the first entry for filters it
 * doesn't know.
 */
export const IMAGE_FILTERS = ['none', 'ascii', 'dither', 'halftone'] as const
export type ImageFilter = (typeof IMAGE_FILTERS)[number]

/**
 * Has no upper limit, as the size of the picture isn't known here; `drawnImageCornerRadius` adds
 * it.
 */
export const readImageCornerRadius = ({ meta }: { meta: Meta }): number =>
  Math.max(0, readNumber(meta, IMAGE_CORNER_RADIUS_KEY) ?? 0)

/** As round as the picture can be drawn. */
export const drawnImageCornerRadius = ({ meta, props }: StyledShape): number =>
  Math.min(readImageCornerRadius({ meta }), largestCornerRadius(props))

export const readImageFilter = ({ meta }: { meta: Meta }): ImageFilter =>
  readOneOf(meta, IMAGE_FILTER_KEY, IMAGE_FILTERS)

/** Each parameter of a filter: where it is stored, its range, and what it is when nothing is. */
export const IMAGE_FILTER_PARAMETERS = {
  asciiCellSize: { key: 'corvana:imageFilterAsciiCellSize', min: 4, max: 24, usual: 8 },
  asciiContrast: { key: 'corvana:imageFilterAsciiContrast', min: 0.5, max: 3, usual: 1 },
  ditherCellSize: { key: 'corvana:imageFilterDitherCellSize', min: 1, max: 12, usual: 2 },
  ditherThreshold: { key: 'corvana:imageFilterDitherThreshold', min: -0.5, max: 0.5, usual: 0 },
  halftoneDotSize: { key: 'corvana:imageFilterHalftoneDotSize', min: 4, max: 40, usual: 10 },
  halftoneDotRadius: { key: 'corvana:imageFilterHalftoneDotRadius', min: 0.1, max: 0.5, usual: 0.48 },
} as const

export type ImageFilterSettings = Record<keyof typeof IMAGE_FILTER_PARAMETERS, number>

/**
 * Names come from the parameter table, so the result holds a number for each of them, even with an
 * empty meta. The usual value passes through the same limits as a stored one.
 */
export function readImageFilterSettings({ meta }: { meta: Meta }): ImageFilterSettings {
  const settings = Object.entries(IMAGE_FILTER_PARAMETERS).map(([name, { key, max, min, usual }]) => [
    name,
    clampNumber(readNumber(meta, key) ?? usual, min, max),
  ])
  return Object.fromEntries(settings)
}

export const TEXT_ALIGNMENTS = ['start', 'middle', 'end'] as const
export type TextAlignment = (typeof TEXT_ALIGNMENTS)[number]

/**
 * A property that is absent means that the note stores nothing usable for it.
 */
export interface NoteTextStyle {
  fontSize?: number
  fontWeight?: string
  /** In pixels. */
  letterSpacing?: number
  lineHeight?: number
  textAlign?: TextAlignment
}

export function readNoteTextStyle({ meta }: { meta: Meta }): NoteTextStyle {
  const stored = read(meta, NOTE_TEXT_STYLE_KEY)
  if (!isRecord(stored)) return {}
  // The cast proves nothing about the stored value; `textAlign` is checked against the known
  // alignments below.
  const { textAlign } = stored as NoteTextStyle
  const style: NoteTextStyle = {
    fontSize: readNumber(stored, 'fontSize'),
    fontWeight: readText(stored, 'fontWeight'),
    letterSpacing: readNumber(stored, 'letterSpacing'),
    lineHeight: readNumber(stored, 'lineHeight'),
    textAlign: TEXT_ALIGNMENTS.includes(textAlign!) ? textAlign : undefined,
  }
  // Takes out the undefined entries, so that spreading the result over other styles can't erase
  // theirs.
  return Object.fromEntries(Object.entries(style).filter(([, value]) => value !== undefined))
}
