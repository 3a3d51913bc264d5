import { domComponentText } from '../../../../shared/canvas/designed-page.ts'
import { defaultShapeProps } from '../../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS, type CanvasShape } from '../../../../shared/canvas/shape-props.ts'
import { EmbeddedShapeUtil } from '../frame/EmbeddedShapeUtil.ts'
import { DomComponentView } from './DomComponentView.tsx'

export type DomComponentShape = CanvasShape<'dom-component'>

/** A page that an agent has designed, alive on the canvas. */
export class DomComponentShapeUtil extends EmbeddedShapeUtil<DomComponentShape> {
  static override type = 'dom-component' as const
  static override props = CANVAS_SHAPE_PROPS['dom-component']

  override getDefaultProps(): DomComponentShape['props'] {
    return defaultShapeProps('dom-component')
  }

  override getText({ props }: DomComponentShape): string {
    return domComponentText(props)
  }

  override component(shape: DomComponentShape) {
    return <DomComponentView editor={this.editor} shape={shape} />
  }
}
