import {
  type Editor,
  type GeoShapeUtil,
  getDisplayValues,
  renderHtmlFromRichTextForMeasurement,
  type TLGeoShape,
} from 'tldraw'

/** A longer word is an address or a key, for which nobody wants so wide a box. In the height of its letters. */
const WIDEST_WORD = 16

/** A box grows downwards with its words. To the side the kit cuts a word in two that is longer than the box is wide. */
export function withRoomForWords(editor: Editor, util: GeoShapeUtil, shape: TLGeoShape): TLGeoShape {
  const { richText, scale, w } = shape.props
  if (!richText.content.some(line => (line as { content?: unknown }).content)) return shape
  const { labelFontFamily, labelFontSize, labelLineHeight, labelPadding } = getDisplayValues(util, shape)
  const { scrollWidth } = editor.textMeasure.measureHtml(
    renderHtmlFromRichTextForMeasurement(editor, richText),
    {
      disableOverflowWrapBreaking: true,
      fontFamily: labelFontFamily,
      fontSize: labelFontSize,
      fontStyle: 'normal',
      fontWeight: 'normal',
      lineHeight: labelLineHeight,
      maxWidth: 1,
      measureScrollWidth: true,
      padding: '0px',
    },
  )
  const longestWord = Math.min(scrollWidth, WIDEST_WORD * labelFontSize)
  const least = (Math.ceil(longestWord) + 2 * labelPadding) * scale
  return least > w ? { ...shape, props: { ...shape.props, w: least } } : shape
}
