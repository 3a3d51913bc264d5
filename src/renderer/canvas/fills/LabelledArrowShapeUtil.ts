import { cloneElement, type ReactElement } from 'react'
import {
  ArrowShapeUtil,
  Box,
  type Editor,
  type Geometry2d,
  Group2d,
  Rectangle2d,
  type SvgExportContext,
  type TLArrowShape,
  toRichText,
} from 'tldraw'
import { withInter } from '../canvas-fonts.ts'
import { labelBesideArrow } from './arrow-label.ts'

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

type Line = ReactElement<{ shape: TLArrowShape }>
type Drawn<Label> = ReactElement<{ children: [Line, ReactElement<Label> | false] }>

/** Without words the kit leaves no gap for them in the line. */
const wholeLine = (line: Line) => {
  const { shape } = line.props
  return cloneElement(line, { shape: { ...shape, props: { ...shape.props, richText: toRichText('') } } })
}

/**
 * The kit's arrows, with labels in the same font as everything else. One that would hide its arrow lies beside it: the kit
 * puts each onto the line, and nowhere else.
 */
export class LabelledArrowShapeUtil extends ArrowShapeUtil {
  readonly #labelsBeside = new WeakMap<Geometry2d, Box>()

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

  override getGeometry(arrow: TLArrowShape): Group2d {
    const geometry = super.getGeometry(arrow)
    const [line, label, ...others] = geometry.children
    const beside = label?.isLabel && labelBesideArrow(this.editor, arrow, line!, Box.From(label.bounds))
    if (!beside) return geometry
    const { h: height, w: width, x, y } = beside
    const moved = new Rectangle2d({ height, isFilled: true, isLabel: true, width, x, y })
    const group = new Group2d({ children: [line!, moved, ...others] })
    this.#labelsBeside.set(group, Box.From(beside))
    return group
  }

  override component(arrow: TLArrowShape) {
    const tree = super.component(arrow) as Drawn<{ style: object }> | null
    const center = this.#labelsBeside.get(this.editor.getShapeGeometry(arrow))?.center
    if (!tree || !center) return tree
    const [box, label] = tree.props.children
    const { children } = box.props as unknown as { children: [Line, unknown] }
    const scale = arrow.props.scale === 1 ? '' : ` scale(${arrow.props.scale})`
    const style = { transform: `translate(${center.x}px, ${center.y}px)${scale}` }
    const isWriting = this.editor.getEditingShapeId() === arrow.id
    const className = isWriting ? 'canvas-whole-arrow' : undefined
    const whole = cloneElement(
      box as ReactElement<{ className?: string }>,
      { className },
      wholeLine(children[0]),
    )
    return cloneElement(tree, undefined, whole, label && cloneElement(label, { style }))
  }

  override toSvg(arrow: TLArrowShape, context: SvgExportContext) {
    const tree = super.toSvg(arrow, context) as Drawn<{ bounds: Box }>
    const beside = this.#labelsBeside.get(this.editor.getShapeGeometry(arrow))
    if (!beside) return tree
    const [line, label] = tree.props.children
    if (!label) return tree
    const bounds = label.props.bounds.clone()
    bounds.center = beside.center
    return cloneElement(tree, undefined, wholeLine(line), cloneElement(label, { bounds }))
  }
}
