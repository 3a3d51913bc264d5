import { ArrowShapeUtil, type Editor, type TLArrowShape } from 'tldraw'
import { withInter } from '../canvas-fonts.ts'

/** No font has this name: it stands behind the others, and tells that a label of an arrow is measured. */
const ARROW_LABEL = 'canvas-arrow-label'
/** The kit's own limit, in the height of its letters. */
const WIDEST_LABEL = 16

type Measure = Editor['textMeasure']['measureHtml']

/** By itself the kit cuts words in two that are longer than a short arrow. */
export function keepWordsWhole(measure: Measure): Measure {
  return (html, options) => {
    const { fontFamily, fontSize, maxWidth } = options
    if (maxWidth === null || !fontFamily.endsWith(ARROW_LABEL)) return measure(html, options)
    const whole = { ...options, disableOverflowWrapBreaking: true, measureScrollWidth: true }
    const longestWord = Math.min(measure(html, whole).scrollWidth, WIDEST_LABEL * fontSize)
    return measure(html, { ...options, maxWidth: Math.max(maxWidth, longestWord) })
  }
}

/** The kit's arrows, with labels in the same font as everything else. */
export class LabelledArrowShapeUtil extends ArrowShapeUtil {
  constructor(editor: Editor) {
    super(editor)
    const { getDefaultDisplayValues } = this.options
    this.options = {
      ...this.options,
      getDefaultDisplayValues(...drawn) {
        const values = getDefaultDisplayValues(...drawn)
        return { ...values, labelFontFamily: `${values.labelFontFamily}, ${ARROW_LABEL}` }
      },
    }
    const { textMeasure } = editor
    textMeasure.measureHtml = keepWordsWhole(textMeasure.measureHtml.bind(textMeasure))
  }

  override getFontFaces(arrow: TLArrowShape) {
    return withInter(super.getFontFaces(arrow))
  }
}
