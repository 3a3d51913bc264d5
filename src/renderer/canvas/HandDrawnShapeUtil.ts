import { createComputedCache, DrawShapeUtil, type Editor, type TLDrawShape, type TLShape } from 'tldraw'

const lines = createComputedCache<Editor, TLShape, TLShape>('hand-drawn lines', (_editor, shape) => shape, {
  areRecordsEqual: (a, b) => a.props === b.props && a.meta === b.meta,
})

/** A line that is being drawn is drawn anew by itself, with each move of the pen. */
export class HandDrawnShapeUtil extends DrawShapeUtil {
  override component(shape: TLDrawShape) {
    return super.component((lines.get(this.editor, shape.id) as TLDrawShape | undefined) ?? shape)
  }
}
