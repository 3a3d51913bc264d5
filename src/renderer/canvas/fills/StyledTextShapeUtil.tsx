/*
 * Gives text shapes free colours, sizes, weights, line heights, letter spacing, outlines and a
 * vertical alignment, and measures them to match. The text's props become display values, which
 * both the measuring and the drawing use, so the box fits what is seen. Sizes of stored texts come
 * from a cache for each editor; only an update that isn't stored yet is measured directly. Such an
 * update also moves a growing text so that its aligned edge or middle stays put.
 */
import { type CSSProperties, cloneElement, type ReactElement } from 'react'
import {
  createComputedCache,
  type Editor,
  getDisplayValues,
  isEqual,
  type RichTextLabelProps,
  type RichTextSVGProps,
  renderHtmlFromRichTextForMeasurement,
  type SvgExportContext,
  TextShapeUtil,
  type TextShapeUtilDisplayValues,
  type TLShape,
  type TLTextShape,
  type TLTheme,
  Vec,
} from 'tldraw'
import { CANVAS_TEXT_MIGRATIONS } from '../../../shared/canvas/schema.ts'
import { defaultTextProps } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_TEXT_PROPS, type CanvasTextProps } from '../../../shared/canvas/shape-props.ts'
import { canvasFontFaces } from '../canvas-fonts.ts'
import { shadeOf } from '../style/color-values.ts'
import { loadsSomething } from '../web/web-addresses.ts'

/** The kit's types know nothing of what texts have here beyond its own props. */
const styleOf = (text: TLTextShape) => text.props as unknown as CanvasTextProps

function textDisplayValues(
  _editor: Editor,
  text: TLTextShape,
  theme: TLTheme,
  colorMode: 'dark' | 'light',
): Partial<TextShapeUtilDisplayValues> {
  // An unset or zero size, weight or line height is left out by the spreads below, and the kit's
  // own value remains.
  const { color, fontSize, fontWeight, lineHeight } = styleOf(text)
  return {
    // Without its colour it can still be read.
    color: shadeOf(theme.colors[colorMode], loadsSomething(color) ? 'black' : color, 'solid'),
    ...(fontSize && { fontSize }),
    ...(fontWeight && { fontWeight }),
    ...(lineHeight && { lineHeight }),
  }
}

/** The kit's types take every text for one of its own here, too. */
const valuesOf = (util: TextShapeUtil, text: TLTextShape): TextShapeUtilDisplayValues =>
  getDisplayValues<never, TextShapeUtilDisplayValues>(util, text as never)

interface TextSize {
  /** Of the words alone. */
  contentHeight: number
  height: number
  width: number
}

const LEAST_WIDTH = 16

/** All that is drawn counts, also while the text is being written: its box has to fit it. */
function measureText(editor: Editor, text: TLTextShape, values: TextShapeUtilDisplayValues): TextSize {
  const { autoSize, h, letterSpacing = 0, richText, w } = styleOf(text)
  // Null lets the text grow without wrapping. A fixed width is rounded down and never falls below
  // the least width: 120.7 becomes 120, and 9 becomes 16.
  const fixedWidth = autoSize ? null : Math.max(LEAST_WIDTH, Math.floor(w))
  const measured = editor.textMeasure.measureHtml(renderHtmlFromRichTextForMeasurement(editor, richText), {
    fontFamily: values.fontFamily,
    fontSize: values.fontSize,
    fontStyle: values.fontStyle,
    fontWeight: values.fontWeight,
    lineHeight: values.lineHeight,
    maxWidth: fixedWidth,
    otherStyles: { 'letter-spacing': `${letterSpacing}px` },
    padding: '0px',
  })
  // Even a text without words keeps the height of one font size.
  const contentHeight = Math.max(values.fontSize, measured.h)
  return {
    contentHeight,
    height: autoSize || !h ? contentHeight : h,
    // The browser measures whole pixels: one more keeps the last word in its line.
    width: fixedWidth ?? Math.max(LEAST_WIDTH, measured.w + 1),
  }
}

/**
 * Props alone decide whether a size still holds, so moving or turning a text doesn't measure it
 * again.
 */
const sizes = createComputedCache<Editor, TextSize, TLShape>(
  'canvas text size',
  (editor, shape) => {
    // This makes the cached size depend on the fonts of the text, so that it is worked out anew
    // once they have loaded. Without it a size measured in a substitute font would stay.
    editor.fonts.trackFontsForShape(shape)
    const text = shape as unknown as TLTextShape
    return measureText(editor, text, valuesOf(editor.getShapeUtil(shape) as unknown as TextShapeUtil, text))
  },
  { areRecordsEqual: (a, b) => a.props === b.props },
)

/**
 * These are compared with strict inequality, so only plain values belong here. The words are an
 * object and are compared by content instead.
 */
const MEASURED_PROPS = [
  'font',
  'fontSize',
  'fontWeight',
  'letterSpacing',
  'lineHeight',
  'size',
  'textAlign',
] as const

/** Which share of what a text grows by goes to the left. */
const GROWTH_TO_THE_LEFT = { end: 1, middle: 0.5, start: 0 }
const ROOM_ABOVE = { end: 1, middle: 0.5, start: 0 }

const ConfiguredTextShapeUtil = TextShapeUtil.configure({ getCustomDisplayValues: textDisplayValues })

export class StyledTextShapeUtil extends ConfiguredTextShapeUtil {
  static override props = CANVAS_TEXT_PROPS as unknown as typeof TextShapeUtil.props
  static override migrations = CANVAS_TEXT_MIGRATIONS as typeof TextShapeUtil.migrations

  override getDefaultProps() {
    return defaultTextProps() as ReturnType<TextShapeUtil['getDefaultProps']>
  }

  override getMinDimensions(text: TLTextShape): TextSize {
    // The text has to be in the store already, as the cache finds it by its id.
    return sizes.get(this.editor, text.id)!
  }

  override getFontFaces(text: TLTextShape) {
    return canvasFontFaces(super.getFontFaces(text), styleOf(text).fontWeight)
  }

  override component(text: TLTextShape) {
    const { contentHeight, height } = this.getMinDimensions(text)
    const label = super.component(text) as ReactElement<RichTextLabelProps>
    // The free height is shared out by alignment: a box of 100 around words of 40 leaves 60, of
    // which a text in the middle gets 30 above it. At scale 2 the margin below becomes 60.
    const above = (height - contentHeight) * ROOM_ABOVE[styleOf(text).verticalAlign]
    return cloneElement(label, {
      style: { ...label.props.style, ...this.#letterStyle(text), marginTop: above * text.props.scale },
      textHeight: contentHeight,
    })
  }

  override toSvg(text: TLTextShape, context: SvgExportContext) {
    const label = super.toSvg(text, context) as ReactElement<RichTextSVGProps>
    const { verticalAlign } = styleOf(text)
    return <g style={this.#letterStyle(text)}>{cloneElement(label, { verticalAlign })}</g>
  }

  #letterStyle(text: TLTextShape): CSSProperties {
    const { letterSpacing = 0, strokeAlign, strokeColor = 'transparent', strokeWidth = 0 } = styleOf(text)
    const { fontWeight } = valuesOf(this, text)
    const colors = this.editor.getCurrentTheme().colors[this.editor.getColorMode()]
    // A stroke is centred on the outline of a letter. For one outside, it is drawn twice as wide
    // and before the fill, which then covers the inner half: a width of 3 is drawn as 6, and 3 of
    // it stay visible.
    const isOutside = strokeAlign === 'outside'
    return {
      fontWeight,
      letterSpacing,
      ...(strokeWidth > 0 && {
        paintOrder: isOutside ? 'stroke fill' : undefined,
        WebkitTextStroke: `${strokeWidth * (isOutside ? 2 : 1)}px ${shadeOf(colors, strokeColor, 'solid')}`,
      }),
    }
  }

  /** A text that grows stays where its alignment holds it. */
  override onBeforeUpdate(before: TLTextShape, after: TLTextShape): TLTextShape | undefined {
    if (!after.props.autoSize) return undefined
    const [old, next] = [styleOf(before), styleOf(after)]
    const hasNewWords = !isEqual(old.richText, next.richText)
    // A return to scale 1 counts as a new style, while other changes of scale pass without a
    // correction here.
    const isRestyled =
      MEASURED_PROPS.some(prop => old[prop] !== next[prop]) || (old.scale !== 1 && next.scale === 1)
    if (!hasNewWords && !isRestyled) return undefined
    // The store still holds the old text under this id, so the cache gives the old size. The new
    // text isn't stored yet and has to be measured directly.
    const from = this.getMinDimensions(before)
    const to = measureText(this.editor, after, valuesOf(this, after))
    const wider = to.width * next.scale - from.width * old.scale
    const higher = to.height * next.scale - from.height * old.scale
    // A centred text that widens from 100 to 140 at scale 1 moves 20 to the left. New words leave
    // the top where it is; a new style that makes it 10 higher moves it up by 5.
    const moved = new Vec(wider * GROWTH_TO_THE_LEFT[next.textAlign], hasNewWords ? 0 : higher / 2)
    // The growth is reckoned along the text's own axes, but x and y are not, so the step has to be
    // turned with the text before it is subtracted.
    moved.rot(after.rotation)
    return {
      ...after,
      props: { ...after.props, w: to.width },
      x: after.x - moved.x,
      y: after.y - moved.y,
    }
  }
}
