/*
 * Ties the multi-table shape to the canvas: the shared schema describes its props, shared defaults
 * fill a new one, and the base class's editor goes to the view that draws it.
 */
import { defaultShapeProps } from '../../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS } from '../../../../shared/canvas/shape-props.ts'
import { multiTableShapeText, readMultiTableShapeDocument } from '../../../../shared/canvas/table-shape.ts'
import { EmbeddedShapeUtil } from '../frame/EmbeddedShapeUtil.ts'
import { MultiTableShapeView } from './MultiTableShapeView.tsx'
import type { TableShape } from './shape-table.ts'

/** A table with fields, records and views. */
export class MultiTableShapeUtil extends EmbeddedShapeUtil<TableShape> {
  static override type = 'multi-table' as const
  static override props = CANVAS_SHAPE_PROPS['multi-table']

  override getDefaultProps(): TableShape['props'] {
    return defaultShapeProps('multi-table')
  }

  override getText({ props }: TableShape): string {
    // Reading doesn't throw for a document of an unknown form but answers with `loadError`: one
    // with version 99 gives the fixed sentence here, not the text of whatever document was
    // returned beside the error.
    const { document, loadError } = readMultiTableShapeDocument(props.document)
    return loadError === undefined ? multiTableShapeText(document) : 'Unsupported multi-table document'
  }

  override component(shape: TableShape) {
    return <MultiTableShapeView editor={this.editor} shape={shape} />
  }
}
