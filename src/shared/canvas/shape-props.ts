/*
 * Declares the props of the canvas shapes twice over, as types for the compiler and as validators
 * for stored data. For the custom shapes the types are derived from the validators, so the two
 * can't drift apart. For geo and text shapes the interfaces are written by hand, and RecordProps
 * ties the validators to them. The module declaration makes the kit's own types know all of these
 * props.
 */
import type {
  RecordProps,
  RecordPropsType,
  TLBaseShape,
  TLGeoShapeProps,
  TLTextShapeProps,
} from '@tldraw/tlschema'
import {
  DefaultFontStyle,
  DefaultSizeStyle,
  DefaultTextAlignStyle,
  geoShapeProps,
  richTextValidator,
} from '@tldraw/tlschema'
import { T } from '@tldraw/validate'
import type { FillProps } from './fill-model.ts'

/**
 * The props of all shapes that the canvas has beyond those of its kit, and what the kit's own geo and text shapes get
 * on top. Every canvas is read against them, in the page and where files are imported.
 */

export type CanvasShape<Type extends CanvasShapeType> = TLBaseShape<Type, CanvasShapeProps[Type]>

/** What geometric shapes have here beyond the kit's own props. */
export interface GeoStyleProps extends Omit<FillProps, 'fill'> {
  cornerRadius?: number
  strokeAlign?: string
  strokeColor?: string
  strokeJoin?: string
  strokeWidth?: number
}

export type CanvasGeoProps = TLGeoShapeProps & GeoStyleProps

/**
 * The kit's color is taken out first, since an interface can't widen an inherited property from
 * palette names to any string.
 */
export interface CanvasTextProps extends Omit<TLTextShapeProps, 'color'> {
  /** A colour of the kit's palette by name, or any colour that CSS knows. */
  color: string
  fontSize?: number
  fontWeight?: string
  h?: number
  letterSpacing?: number
  lineHeight?: number
  strokeAlign?: 'center' | 'inside' | 'outside'
  strokeColor?: string
  strokeWidth?: number
  /**
   * Required, unlike most of the additions here. Older stored texts lack it and get start from the
   * migration in schema.ts before they are checked.
   */
  verticalAlign: 'end' | 'middle' | 'start'
}

/**
 * Merges into the kit's interfaces for the whole program. It exists for the compiler alone: at run
 * time a shape type is known through the schemas in schema.ts, so a new one needs both.
 */
declare module '@tldraw/tlschema' {
  interface TLGeoShapeProps extends GeoStyleProps {}
  interface TLGlobalShapePropsMap extends CanvasShapeProps {
    geo: CanvasGeoProps
    text: CanvasTextProps
  }
  interface TLGlobalBindingPropsMap {
    'flow-edge': object
  }
}

/**
 * The nonZeroNumber validator refuses negative numbers as well as 0, so even a shape without an
 * extent of its own, such as an edge, needs a small positive size.
 */
const size = { w: T.nonZeroNumber, h: T.nonZeroNumber }
const scaled = { ...size, scaleX: T.nonZeroNumber.optional(), scaleY: T.nonZeroNumber.optional() }
/**
 * Optional lets the prop be missing or undefined, but null is refused.
 */
const text = T.string.optional()
const number = T.number.optional()
/**
 * Spread into both context-node and flow-node, so a change here alters what is accepted for both.
 */
const pendingConnection = {
  connectionHandle: text,
  connectionX: number,
  connectionY: number,
  pendingNodeHandle: text,
  pendingNodeX: number,
  pendingNodeY: number,
}

/**
 * The source of the custom types, their props and their validators. A prop that isn't listed makes
 * a shape invalid. These types have an empty migration sequence in schema.ts, so a new required
 * prop would make shapes stored without it fail. Add it as optional, or with a migration.
 */
export const CANVAS_SHAPE_PROPS = {
  blocknote: { ...scaled, document: T.jsonValue.optional(), markdown: text },
  'context-node': { ...size, ...pendingConnection, name: text },
  'dom-component': { ...scaled, css: T.string, html: T.string, title: T.string },
  'flow-edge': {
    ...size,
    source: T.string,
    sourceHandle: T.string,
    target: T.string,
    targetHandle: T.string,
  },
  'flow-node': {
    ...size,
    ...pendingConnection,
    collapsed: T.boolean.optional(),
    componentError: text,
    componentOutputJson: text,
    componentRawOutput: text,
    componentTreeJson: text,
    contentType: text,
    designSystemTabId: text,
    expandedHeight: number,
    fileDataUrl: text,
    fileKind: text,
    fileName: text,
    kind: T.string,
    label: T.string,
    model: text,
    outputImageDataUrl: text,
    outputText: text,
    outputType: text,
    prompt: text,
    running: T.boolean.optional(),
  },
  'mind-elixir': { ...scaled, data: T.jsonValue, showShortcutHint: T.boolean.optional() },
  'multi-table': { ...scaled, document: T.jsonValue.optional() },
  'react-flow': { ...size, edges: T.jsonValue, nodes: T.jsonValue },
  todo: { ...size, checked: T.boolean, text: T.string },
}

export type CanvasShapeType = keyof typeof CANVAS_SHAPE_PROPS
/**
 * Each entry already contains the size. Naming it once more lets code that is generic over the
 * type read w and h without knowing which shape it has.
 */
export type CanvasShapeProps = {
  [Type in CanvasShapeType]: RecordPropsType<typeof size> & RecordPropsType<(typeof CANVAS_SHAPE_PROPS)[Type]>
}

/**
 * Object.keys is typed as plain strings, hence the cast. The list follows the table, so a new type
 * appears in it by itself.
 */
export const CANVAS_SHAPE_TYPES = Object.keys(CANVAS_SHAPE_PROPS) as CanvasShapeType[]

/**
 * The kit's validators come first, so an entry of the same name below would replace the kit's. The
 * added style names are checked as plain text here, and any string passes for strokeAlign, whereas
 * text shapes accept three values.
 */
export const CANVAS_GEO_PROPS: RecordProps<TLBaseShape<'geo', CanvasGeoProps>> = {
  ...geoShapeProps,
  assetId: text,
  cornerRadius: number,
  fillColor: text,
  fillGradientEnd: text,
  fillGradientRotation: number,
  fillGradientStart: text,
  fillGradientStops: text,
  fillImageAssetId: text,
  fillImageContrast: number,
  fillImageExposure: number,
  fillImageFit: text,
  fillImageHighlights: number,
  fillImageRotation: number,
  fillImageSaturation: number,
  fillImageShadows: number,
  fillImageTemperature: number,
  fillImageTint: number,
  fillType: text,
  strokeAlign: text,
  strokeColor: text,
  strokeJoin: text,
  strokeWidth: number,
}

/**
 * Lists the kit's props again instead of spreading them, so this is the full set for text. The
 * color is any string, which lets CSS colours through. The font is checked against the shared font
 * style, whose values allowFonts in schema.ts can extend. The positiveNumber validator accepts 0,
 * while w and scale must be above it.
 */
export const CANVAS_TEXT_PROPS: RecordProps<TLBaseShape<'text', CanvasTextProps>> = {
  autoSize: T.boolean,
  color: T.string,
  font: DefaultFontStyle,
  fontSize: T.positiveNumber.optional(),
  fontWeight: text,
  h: T.positiveNumber.optional(),
  letterSpacing: number,
  lineHeight: T.positiveNumber.optional(),
  richText: richTextValidator,
  scale: T.nonZeroNumber,
  size: DefaultSizeStyle,
  strokeAlign: T.literalEnum('center', 'inside', 'outside').optional(),
  strokeColor: text,
  strokeWidth: number,
  textAlign: DefaultTextAlignStyle,
  verticalAlign: T.literalEnum('end', 'middle', 'start'),
  w: T.nonZeroNumber,
}
