/*
 * Changes how the kit's frames look by taking apart the elements that the kit returns and putting
 * them together again. Colours go in through `frameDisplayValues`, which the kit asks for. Outline
 * and fill layer are worked out by `frameOutline` and `fillLayerOf`, which serve both `component`
 * on the canvas and `toSvg` for exports, so a change in them shows in both. Colours, radius and
 * stroke are read from the frame through the shared style functions; the frame itself is altered
 * here at its creation alone.
 */
import { LockIcon } from 'lucide-react'
import { cloneElement, type ReactElement, type SVGProps, useState } from 'react'
import { createPortal } from 'react-dom'
import {
  type Editor,
  FrameShapeUtil,
  type FrameShapeUtilDisplayValues,
  PathBuilder,
  type SvgExportContext,
  type TLFrameShape,
  type TLTheme,
  useEditor,
  useValue,
  type Vec,
} from 'tldraw'
import {
  FRAME_STROKE_COLOR_KEY,
  frameCornerRadiusOf,
  frameFillColor,
  frameFillSpec,
  frameFillTone,
  frameImageAdjustments,
  frameStrokeAlign,
  frameStrokeDash,
  frameStrokeJoin,
  frameStrokeWidth,
  readText,
  shadeFrameColor,
  withDefaultFrameColor,
} from '../../../shared/canvas/shape-style.ts'
import { mixColors, shadeOf } from '../style/color-values.ts'
import { roundedRectanglePath } from './corner-radius.ts'
import { exportedFillLayer, FillLayer, type FillLayerProps, hasFillLayer, safeSvgId } from './fill-layer.tsx'

/** A frame without an outline of its own has a pale one in the colour of its fill. Few programs can mix it from an SVG. */
const paleStroke = (color: string, ground: string) => mixColors({}, ground, color, 0.15)

export function frameDisplayValues(
  _editor: Editor,
  frame: TLFrameShape,
  theme: TLTheme,
  colorMode: 'dark' | 'light',
): Partial<FrameShapeUtilDisplayValues> {
  // A transparent fill can't lend its colour to the outline, so that case falls back to the
  // frame's own `color` prop. In the other case an outline without a colour of its own is mixed
  // from the fill and the ground.
  const colors = theme.colors[colorMode]
  const fill = frameFillColor(frame)
  const ownStroke = readText(frame.meta, FRAME_STROKE_COLOR_KEY)
  if (fill === 'transparent') {
    const stroke = ownStroke ?? frame.props.color
    return {
      showColorsFillColor: 'transparent',
      showColorsHeadingFillColor: 'transparent',
      showColorsHeadingStrokeColor: shadeOf(colors, stroke, 'frameHeadingStroke'),
      showColorsHeadingTextColor: shadeOf(colors, frame.props.color, 'frameText'),
      showColorsStrokeColor: shadeOf(colors, stroke, 'frameStroke'),
    }
  }
  const stroke = shadeOf(colors, ownStroke ?? fill, 'frameStroke')
  const pale = paleStroke(stroke, colors.negativeSpace)
  // A gradient or a picture is painted by a layer under the rectangle, which therefore has to be
  // transparent or it would cover it.
  const isPlain = frameFillSpec(frame).type === 'color'
  return {
    showColorsFillColor: isPlain
      ? shadeFrameColor(shadeOf(colors, fill, 'solid'), frameFillTone(frame))
      : 'transparent',
    showColorsHeadingFillColor: shadeOf(colors, fill, 'frameHeadingFill'),
    showColorsHeadingStrokeColor: ownStroke ? shadeOf(colors, ownStroke, 'frameHeadingStroke') : pale,
    showColorsHeadingTextColor: shadeOf(colors, fill, 'frameText'),
    showColorsStrokeColor: ownStroke ? stroke : pale,
  }
}

/**
 * The lower limits keep thin dashes apart. Dashed, a width of 1 gives "6 4" and a width of 3 gives
 * "12 6". Dotted, a width of 1 gives "1 3".
 */
function dashOf(frame: TLFrameShape): Pick<SVGProps<SVGRectElement>, 'strokeDasharray' | 'strokeLinecap'> {
  const width = frameStrokeWidth(frame)
  const dash = frameStrokeDash(frame)
  if (dash === 'dashed') return { strokeDasharray: `${Math.max(6, width * 4)} ${Math.max(4, width * 2)}` }
  if (dash === 'dotted')
    return { strokeDasharray: `${Math.max(1, width)} ${Math.max(3, width * 2)}`, strokeLinecap: 'round' }
  return {}
}

/** Where the outline runs and how. On the canvas everything is larger by a hairline, so that it lies on the edge. */
export function frameOutline(frame: TLFrameShape): SVGProps<SVGRectElement> & { inset: number } {
  const width = frameStrokeWidth(frame)
  // SVG draws a stroke half on each side of its path, so the path moves by half the width. With a
  // width of 4, "inside" on a frame 100 wide starts at 2 and is 96 wide; "outside" starts at -2
  // and is 104 wide.
  const inset = { center: 0, inside: width / 2, outside: -width / 2 }[frameStrokeAlign(frame)]
  const { h, w } = frame.props
  return {
    ...dashOf(frame),
    height: Math.max(0, h - inset * 2),
    inset,
    rx: frameCornerRadiusOf(frame),
    ry: frameCornerRadiusOf(frame),
    strokeLinejoin: frameStrokeJoin(frame),
    strokeWidth: width,
    width: Math.max(0, w - inset * 2),
    x: inset,
    y: inset,
  }
}

/**
 * Undefined means that no layer is needed and the rectangle is drawn alone.
 */
function fillLayerOf(frame: TLFrameShape, palette: TLTheme['colors']['light']): FillLayerProps | undefined {
  const fill = frameFillSpec(frame)
  if (!hasFillLayer(fill)) return undefined
  return {
    adjustments: frameImageAdjustments(frame),
    fill,
    h: frame.props.h,
    outline: roundedRectanglePath(frame.props, frameCornerRadiusOf(frame)),
    palette,
    w: frame.props.w,
  }
}

const ConfiguredFrameShapeUtil = FrameShapeUtil.configure({
  getCustomDisplayValues: frameDisplayValues,
  showColors: true,
})

/** What is drawn looks alike in light and dark. This can be read on any ground that a canvas has. */
const NAME_COLOR = '#737373'

type Rectangle = ReactElement<SVGProps<SVGRectElement>>
type Heading = ReactElement<{ color: string; fill: string; stroke: string }>

export class FrameStyledShapeUtil extends ConfiguredFrameShapeUtil {
  override hideRotateHandle(): boolean {
    return true
  }

  /**
   * Runs for a frame that is being created, so frames already in the store keep the meta they
   * have.
   */
  override onBeforeCreate(frame: TLFrameShape): TLFrameShape {
    return { ...frame, meta: withDefaultFrameColor(frame.meta) }
  }

  /** What lies in a frame with round corners doesn't stick out of them. */
  override getClipPath(frame: TLFrameShape): Vec[] | undefined {
    const radius = frameCornerRadiusOf(frame)
    if (radius === 0) return super.getClipPath(frame)
    const { h, w } = frame.props
    // A clip path is a list of points, so the arcs are turned into geometry and its vertices are
    // taken. The path runs clockwise, starting behind the top left corner.
    return new PathBuilder()
      .moveTo(radius, 0, { geometry: { isFilled: true } })
      .lineTo(w - radius, 0)
      .circularArcTo(radius, false, true, w, radius)
      .lineTo(w, h - radius)
      .circularArcTo(radius, false, true, w - radius, h)
      .lineTo(radius, h)
      .circularArcTo(radius, false, true, 0, h - radius)
      .lineTo(0, radius)
      .circularArcTo(radius, false, true, radius, 0)
      .close()
      .toGeometry().vertices
  }

  override component(frame: TLFrameShape) {
    // The cast spells out the order of children that the kit returns: body first, then the heading
    // or null. The compiler can't check it, so compare it with the kit's frame whenever tldraw is
    // updated.
    const tree = super.component(frame) as ReactElement<{
      children: [ReactElement<{ children: Rectangle }>, Heading | null]
    }>
    const [body, heading] = tree.props.children
    const rectangle = body.props.children
    // `inset` is taken out because it is no attribute of a `rect` and the rest is spread onto one.
    const { inset, ...outline } = frameOutline(frame)
    const layer = fillLayerOf(frame, this.editor.getCurrentTheme().colors[this.editor.getColorMode()])
    // These styles win over the plain `width` and `height` attributes. Dividing by the zoom gives
    // one pixel on the screen: at zoom 0.25 a stroke of 2 becomes max(2, 4) = 4, which shows as 1.
    const style = {
      ...rectangle.props.style,
      height: `calc(${outline.height}px + 1px / var(--tl-zoom))`,
      // From afar it would be too thin to be seen.
      strokeWidth: outline.strokeWidth === 0 ? 0 : `max(${outline.strokeWidth}px, 1px / var(--tl-zoom))`,
      width: `calc(${outline.width}px + 1px / var(--tl-zoom))`,
    }
    return (
      <>
        {cloneElement(
          body,
          undefined,
          layer && <FillLayer {...layer} />,
          cloneElement(rectangle, { ...outline, style }),
        )}
        {heading && (
          <FrameHeading frame={frame}>
            {cloneElement(heading, {
              color: NAME_COLOR,
              fill: 'transparent',
              stroke: 'transparent',
            })}
          </FrameHeading>
        )}
      </>
    )
  }

  /**
   * An export has no camera, so the outline keeps its plain numbers without the hairline. The
   * palette follows the colour mode of the export, which may differ from that of the canvas.
   */
  override toSvg(frame: TLFrameShape, context: SvgExportContext) {
    const tree = super.toSvg(frame, context) as ReactElement<{ children: [Rectangle, ReactElement] }>
    const [rectangle, heading] = tree.props.children
    const layer = fillLayerOf(frame, this.editor.getCurrentTheme().colors[context.colorMode])
    const { inset, ...outline } = frameOutline(frame)
    return (
      <>
        {layer && exportedFillLayer(layer, safeSvgId('canvas-frame-fill', frame.id), context)}
        {cloneElement(rectangle, outline)}
        {heading}
      </>
    )
  }
}

/** The name above a frame, and a padlock behind it when the frame is locked. */
function FrameHeading({ children, frame }: { children: ReactElement; frame: TLFrameShape }) {
  const editor = useEditor()
  // State instead of a ref: setting it renders once more when the element exists, and then the
  // heading's box can be found and the padlock put into it. In the first pass there is none.
  const [wrapper, setWrapper] = useState<HTMLElement | null>(null)
  const box = wrapper?.querySelector('.tl-frame-heading-hit-area')
  // The kit draws a frame anew for its props and meta alone.
  const hasPadlock = useValue(
    'has padlock',
    () => editor.getShape(frame.id)?.isLocked === true && editor.getEditingShapeId() !== frame.id,
    [editor, frame.id],
  )
  // `contents` gives the wrapper no box of its own, so the heading is laid out as if it weren't
  // there.
  return (
    <div ref={setWrapper} className="contents">
      {children}
      {box && hasPadlock && createPortal(<FrameLockIndicator />, box)}
    </div>
  )
}

function FrameLockIndicator() {
  return <LockIcon role="img" aria-label="Frame locked" className="shrink-0" size={12} />
}
