/*
 * Draws the kit's geometric shapes with fills, outlines and round corners of their own. The kit
 * still builds the elements; `component` and `toSvg` swap its body for `GeoBody` and pass the
 * rest, such as the label, through. `GeoBody` lays plain fill, fill layer and outline over one
 * another, with paths that `pathOf` and `edgeOf` get from the same geometry. New shapes take
 * defaults that depend on how they come about, and `copyShapesAsTheyAre` marks an editor in
 * `copying` so that copies don't get them.
 */
import { cloneElement, type ReactElement, type ReactNode } from 'react'
import {
  DefaultColorStyle,
  DefaultFillStyle,
  type Editor,
  type GeoShapeOptions,
  GeoShapeUtil,
  type GeoShapeUtilDisplayValues,
  getGeoTypeDefinition,
  PathBuilder,
  type SvgExportContext,
  type TLGeoShape,
  type TLHandle,
  type TLHandleDragInfo,
  type TLShapePartial,
  type TLTheme,
  useUniqueSafeId,
} from 'tldraw'
import { readFillImageAdjustments, resolveShapeFill } from '../../../shared/canvas/fill-model.ts'
import { GEO_DEFAULTS } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_GEO_PROPS, type CanvasGeoProps } from '../../../shared/canvas/shape-props.ts'
import { largestCornerRadius } from '../../../shared/canvas/shape-style.ts'
import { canvasFontFaces } from '../canvas-fonts.ts'
import { shadeOf } from '../style/color-values.ts'
import { shownDash } from '../style/style-options.ts'
import { loadsSomething } from '../web/web-addresses.ts'
import { cornerRadiusFromHandle, cornerRadiusHandles } from './corner-radius.ts'
import { exportedFillLayer, FillLayer, type FillLayerProps, hasFillLayer, safeSvgId } from './fill-layer.tsx'

/** The colour of a fill style: `semi` and `pattern` let more light through. */
function geoFillColor(colors: TLTheme['colors']['light'], fill: string, color: string): string {
  if (fill === 'none') return 'transparent'
  return shadeOf(colors, color, fill === 'semi' || fill === 'pattern' ? 'semi' : 'solid')
}

/** What a shape's plain fill looks like. */
export const drawnFillColor = (
  colors: TLTheme['colors']['light'],
  { color, fill, fillColor = color }: CanvasGeoProps,
): string => geoFillColor(colors, fill, fillColor)

function geoDisplayValues(
  _editor: Editor,
  { props }: TLGeoShape,
  theme: TLTheme,
  colorMode: 'dark' | 'light',
): Partial<GeoShapeUtilDisplayValues> {
  const colors = theme.colors[colorMode]
  const { type } = resolveShapeFill(props)
  // Without a colour that would load something, it is drawn in its usual one.
  const own = (color: string | undefined) => (color && loadsSomething(color) ? undefined : color)
  // A picture has white behind it unless the shape names a usable fill colour. A gradient leaves
  // the plain fill transparent, since its layer does the painting.
  const plain = type === 'image' ? 'white' : props.color
  const isPlain = type === 'color' || type === 'image'
  // `strokeWidth` is added only when the shape has one, which leaves the kit's own width in force
  // otherwise. A negative width counts as 0.
  return {
    fillColor: isPlain ? geoFillColor(colors, props.fill, own(props.fillColor) ?? plain) : 'transparent',
    strokeColor: shadeOf(colors, own(props.strokeColor) ?? props.color, 'solid'),
    ...(props.strokeWidth !== undefined && { strokeWidth: Math.max(0, props.strokeWidth) }),
  }
}

/** A new shape has no outline, unless nothing else of it could be seen. */
export function newOutline(
  editor: Editor,
  {
    color = editor.getStyleForNextShape(DefaultColorStyle),
    fill = editor.getStyleForNextShape(DefaultFillStyle),
  }: { color?: string; fill?: string } = {},
): Pick<CanvasGeoProps, 'strokeColor' | 'strokeWidth'> {
  if (fill === 'none') return { strokeColor: color, strokeWidth: editor.getCurrentTheme().strokeWidth }
  const { strokeColor, strokeWidth } = GEO_DEFAULTS
  return { strokeColor, strokeWidth }
}

/** The kit's rectangle, but its corners can be round. */
const RECTANGLE: NonNullable<GeoShapeOptions['customGeoTypes']>[string] = {
  ...getGeoTypeDefinition('rectangle')!,
  getPath(w, h, shape, strokeWidth) {
    // The limit is applied while drawing and not to the stored value, so a shape that shrinks and
    // grows again gets its old radius back.
    const radius = Math.min(Math.max(0, shape.props.cornerRadius ?? 0), largestCornerRadius({ h, w }))
    if (radius === 0) return getGeoTypeDefinition('rectangle')!.getPath(w, h, shape, strokeWidth)
    // With fill "none" the path is marked as not filled, so `edgeOf` has to ask for it with
    // another fill.
    return new PathBuilder()
      .moveTo(radius, 0, { geometry: { isFilled: shape.props.fill !== 'none' } })
      .lineTo(w - radius, 0)
      .circularArcTo(radius, false, true, w, radius)
      .lineTo(w, h - radius)
      .circularArcTo(radius, false, true, w - radius, h)
      .lineTo(radius, h)
      .circularArcTo(radius, false, true, 0, h - radius)
      .lineTo(0, radius)
      .circularArcTo(radius, false, true, radius, 0)
      .close()
  },
}

const StyledGeoShapeUtil = GeoShapeUtil.configure({ getCustomDisplayValues: geoDisplayValues })

/** What the kit draws a shape's outline and fill with. Its label stands beside it. */
interface KitBodyProps {
  customGeoTypes: GeoShapeOptions['customGeoTypes']
  fillColor: string
  forceSolid: boolean
  shape: TLGeoShape
  shouldScale: boolean
  strokeColor: string
  strokeWidth: number
}
type KitBody = ReactElement<KitBodyProps>
type WithChildren<Children> = ReactElement<{ children: Children }>

/** Something is being copied in these. */
const copying = new WeakSet<Editor>()

/** A copy lacks what its original lacks: what a new shape gets would take the outline of one that was drawn elsewhere. */
export function copyShapesAsTheyAre(editor: Editor): void {
  // The mark stands while the wrapped call runs, and `getDefaultProps` looks for it when shapes
  // are created within that time. This works because the copying is synchronous.
  const whileCopying =
    <Args extends unknown[]>(copy: (...args: Args) => Editor) =>
    (...args: Args): Editor => {
      copying.add(editor)
      try {
        return copy.apply(editor, args)
      } finally {
        // Also after an error: a mark left behind would keep later new shapes from getting their
        // defaults.
        copying.delete(editor)
      }
    }
  // Replaced on this one editor, and not on the class. Call it once per editor, as a second call
  // would wrap the wrappers.
  editor.duplicateShapes = whileCopying(editor.duplicateShapes) as Editor['duplicateShapes']
  editor.putContentOntoCurrentPage = whileCopying(
    editor.putContentOntoCurrentPage,
  ) as Editor['putContentOntoCurrentPage']
}

export class GeoFillShapeUtil extends StyledGeoShapeUtil {
  static override props = CANVAS_GEO_PROPS

  constructor(editor: Editor) {
    super(editor)
    // Must come after `super`, which sets up the options. Spreading them keeps
    // `getCustomDisplayValues`.
    this.options = { ...this.options, customGeoTypes: { rectangle: RECTANGLE } }
  }

  override getDefaultProps() {
    // With the kit's defaults alone, a prop that the original lacks stays absent from its copy.
    if (copying.has(this.editor)) return super.getDefaultProps()
    // True while the user draws with the geo tool. Shapes created in other ways get `GEO_DEFAULTS`
    // without the outline that suits the chosen styles. Later spreads win, and spreading `false`
    // adds nothing.
    const isDrawn = this.editor.isIn('geo.pointing')
    return { ...super.getDefaultProps(), ...GEO_DEFAULTS, ...(isDrawn && newOutline(this.editor)) }
  }

  override getFontFaces(shape: TLGeoShape) {
    return canvasFontFaces(super.getFontFaces(shape))
  }

  override component(shape: TLGeoShape) {
    const palette = this.#palette()
    // The cast relies on the kit's order of children: a container holding the body first, then
    // everything else. Nothing checks it, so look here when a new tldraw draws shapes differently.
    const tree = super.component(shape) as WithChildren<[WithChildren<KitBody>, ...ReactNode[]]>
    const [body, ...rest] = tree.props.children
    const drawn = (
      <GeoBody kit={body.props.children} layer={props => <FillLayer {...props} />} palette={palette} />
    )
    return cloneElement(tree, undefined, cloneElement(body, undefined, drawn), ...rest)
  }

  override toSvg(shape: TLGeoShape, context: SvgExportContext) {
    const palette = this.#palette(context.colorMode)
    const tree = super.toSvg(shape, context) as WithChildren<[KitBody, ...ReactNode[]]>
    const [body, ...rest] = tree.props.children
    const id = safeSvgId('canvas-geo-fill', shape.id)
    // What has to be fetched for the picture is asked for here, before anything is drawn.
    const props = fillLayerOf(body.props, palette)
    const layer = props && exportedFillLayer(props, id, context)
    // The layer is ready by now, so the function given to `GeoBody` ignores the props it is called
    // with.
    return cloneElement(
      tree,
      undefined,
      <GeoBody kit={body} layer={() => layer} palette={palette} />,
      ...rest,
    )
  }

  #palette(colorMode = this.editor.getColorMode()): TLTheme['colors']['light'] {
    return this.editor.getCurrentTheme().colors[colorMode]
  }

  override getHandles({ isLocked, props }: TLGeoShape): TLHandle[] {
    if (props.geo !== 'rectangle' || isLocked) return []
    // `growY` is the height added to make room for the label, so the handles follow the visible
    // edge: `h` 100 and `growY` 20 make 120.
    return cornerRadiusHandles({ h: props.h + props.growY, w: props.w }, this.editor.getZoomLevel())
  }

  override onHandleDrag(
    { id, props, type }: TLGeoShape,
    { handle, initial }: TLHandleDragInfo<TLGeoShape>,
  ): TLShapePartial<TLGeoShape> | undefined {
    const size = { h: props.h + props.growY, w: props.w }
    // The radius at the start of the drag serves as the base for each move, instead of the one
    // that the last move left.
    const start = initial?.props.cornerRadius ?? 0
    const cornerRadius = cornerRadiusFromHandle(size, handle, start, this.editor.getZoomLevel())
    return cornerRadius === undefined ? undefined : { id, props: { cornerRadius }, type }
  }
}

function pathOf({ customGeoTypes, shape, shouldScale, strokeWidth }: KitBodyProps): PathBuilder {
  const { geo, growY, h, scale, w } = shape.props
  // A stroke of 4 on a shape with scale 0.5 is 2 wide when the kit asks for scaling, and 4
  // otherwise.
  const width = strokeWidth * (shouldScale ? scale : 1)
  // A side is at least 1, so that a shape without extent still gets a path.
  return getGeoTypeDefinition(geo, customGeoTypes)!.getPath(
    Math.max(1, w),
    Math.max(1, h + growY),
    shape,
    width,
  )
}

/** Around all that a fill would cover, also where there is none. */
function edgeOf(body: KitBodyProps): string {
  const { shape } = body
  // `onlyFilled` leaves out parts that are not filled, and with fill "none" that could be the
  // whole path. A copy that claims to be solid gives the edge in any case; the shape itself isn't
  // changed.
  const filled = { ...shape, props: { ...shape.props, fill: 'solid' as const } }
  return pathOf({ ...body, shape: filled }).toD({ onlyFilled: true })
}

function fillLayerOf(body: KitBodyProps, palette: TLTheme['colors']['light']): FillLayerProps | undefined {
  const { props } = body.shape
  const fill = resolveShapeFill(props)
  if (!hasFillLayer(fill)) return undefined
  return {
    adjustments: readFillImageAdjustments(props),
    fill,
    h: props.h + props.growY,
    outline: edgeOf(body),
    palette,
    w: props.w,
  }
}

/** Fill, gradient or picture, and over them the outline. */
function GeoBody({
  kit,
  layer,
  palette,
}: {
  kit: KitBody
  layer: (props: FillLayerProps) => ReactNode
  palette: TLTheme['colors']['light']
}) {
  const { fillColor, forceSolid, shape, shouldScale, strokeColor, strokeWidth } = kit.props
  const { dash, fill, scale, strokeAlign, strokeJoin } = shape.props
  const clipId = useUniqueSafeId()
  const path = pathOf(kit.props)
  const edge = edgeOf(kit.props)
  const width = strokeWidth * (shouldScale ? scale : 1)
  // A stroke always lies half on each side of its path. For the other two alignments it is drawn
  // twice as wide and one half is cut away: a width of 4 is drawn as 8, and the clip keeps 4.
  const isClipped = strokeAlign === 'inside' || strokeAlign === 'outside'
  const layerProps = fillLayerOf(kit.props, palette)
  // A pattern is left to the kit, with a transparent outline because the real one follows below.
  // Other fills are painted along the edge. The outline comes last, so no fill covers it.
  return (
    <>
      {fill === 'pattern' ? (
        cloneElement(kit, {
          shape: { ...shape, props: { ...shape.props, dash: 'solid' } },
          strokeColor: 'transparent',
        })
      ) : (
        <path d={edge} fill={fillColor} />
      )}
      {layerProps && layer(layerProps)}
      {width > 0 && strokeColor !== 'transparent' && (
        <>
          {isClipped && (
            <clipPath id={clipId}>
              <path
                clipRule="evenodd"
                d={strokeAlign === 'outside' ? `${farAround(shape, width)}${edge}` : edge}
              />
            </clipPath>
          )}
          <g clipPath={isClipped ? `url(#${clipId})` : undefined}>
            {path.toSvg({
              forceSolid,
              props: {
                fill: 'none',
                stroke: strokeColor,
                strokeLinejoin: (strokeJoin ?? 'miter') as 'miter',
              },
              strokeWidth: isClipped ? width * 2 : width,
              style: shownDash(dash),
            })}
          </g>
        </>
      )}
    </>
  )
}

/** Room for the outline on all sides. Together with the shape's own it leaves out what is inside. */
function farAround({ props: { growY, h, w } }: TLGeoShape, width: number): string {
  // Sharp corners reach further out than the stroke is wide, hence ten times the width. With a
  // width of 4, a shape of 100 by 50 gets a rectangle from -40,-40 to 140,90. Under the even-odd
  // rule, points in both this and the edge count twice and are left out.
  const room = width * 10
  return `M${-room},${-room}H${w + room}V${h + growY + room}H${-room}Z`
}
