/*
 * Fits a stored flowchart into tldraw as a box shape. The interactive view is imported dynamically
 * and drawn within Suspense, while text and export work from the stored nodes alone, without that
 * view. The labels found by getText also serve as the lines of the exported picture.
 */
import { Suspense } from 'react'
import { BaseBoxShapeUtil, type SvgExportContext, type TLShape } from 'tldraw'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS } from '../../../shared/canvas/shape-props.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import { onDemand } from '../../base/on-demand.ts'
import { shapePicture } from '../content/index.ts'

type FlowchartShape = TLShape<'react-flow'>

const FlowchartView = onDemand(() => import('./FlowchartView.tsx').then(module => module.FlowchartView))

/** A flowchart in a frame of its own. Nothing makes new ones; those that are stored can be worked in. */
export class FlowchartShapeUtil extends BaseBoxShapeUtil<FlowchartShape> {
  static override type = 'react-flow' as const
  static override props = CANVAS_SHAPE_PROPS['react-flow']

  override getDefaultProps(): FlowchartShape['props'] {
    return defaultShapeProps('react-flow')
  }

  override getText({ props: { nodes } }: FlowchartShape): string {
    // Stored nodes are not taken on trust: a value that is no array counts as empty, and a node
    // without a string label is passed over.
    const labels = (Array.isArray(nodes) ? nodes : []).flatMap(node => {
      const label = isRecord(node) && isRecord(node.data) ? node.data.label : undefined
      return typeof label === 'string' ? [label] : []
    })
    return labels.join('\n')
  }

  override getIndicatorPath({ props: { h, w } }: FlowchartShape): Path2D {
    const path = new Path2D()
    path.roundRect(0, 0, w, h, 8)
    return path
  }

  override component(shape: FlowchartShape) {
    return (
      <Suspense>
        <FlowchartView editor={this.editor} shape={shape} />
      </Suspense>
    )
  }

  override toSvg(shape: FlowchartShape, context: SvgExportContext) {
    // A label with line breaks takes up several lines here. A chart without labels hands over one
    // empty line, since splitting an empty text gives one entry.
    return shapePicture(this.editor, shape, this.getText(shape).split('\n'), context)
  }
}
