import { BaseBoxShapeUtil, HTMLContainer, type TLAnyShapeUtilConstructor, type TLShape } from 'tldraw'
import { mindMapTopics } from '../../../shared/canvas/mind-map-data.ts'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS, type CanvasShapeType } from '../../../shared/canvas/shape-props.ts'

/** Stands for any of them: only the size is looked at. */
type SizedShape = Extract<TLShape, { type: 'todo' }>

/** Stands for a shape of this type where only its place and what it holds matter, as in tests of other things. */
export function plainBox(type: CanvasShapeType): TLAnyShapeUtilConstructor {
  return class PlainBoxShapeUtil extends BaseBoxShapeUtil<SizedShape> {
    static override type = type as 'todo'
    static override props = CANVAS_SHAPE_PROPS[type] as typeof CANVAS_SHAPE_PROPS.todo

    override getDefaultProps(): SizedShape['props'] {
      return defaultShapeProps(type) as SizedShape['props']
    }

    override getText({ props }: SizedShape): string {
      const { data, markdown, text } = props as { data?: unknown; markdown?: string; text?: string }
      return markdown ?? text ?? mindMapTopics(data)
    }

    override canResize(): boolean {
      return false
    }

    override component({ props: { h, w } }: SizedShape) {
      return <HTMLContainer style={{ height: h, width: w }} />
    }

    override getIndicatorPath({ props: { h, w } }: SizedShape): Path2D {
      const path = new Path2D()
      path.roundRect(0, 0, w, h, 8)
      return path
    }
  }
}
