/*
 * Registers the document shape with tldraw, taking its props and defaults from the shared canvas
 * definitions and leaving the display to `DocumentShapeEditor`.
 */
import { defaultShapeProps } from '../../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS } from '../../../../shared/canvas/shape-props.ts'
import { EmbeddedShapeUtil } from '../frame/EmbeddedShapeUtil.ts'
import { DocumentShapeEditor } from './DocumentShapeEditor.tsx'
import type { DocumentShape } from './shape-document.ts'

/** A document to write in, laid out as a page. */
export class DocumentShapeUtil extends EmbeddedShapeUtil<DocumentShape> {
  static override type = 'blocknote' as const
  static override props = CANVAS_SHAPE_PROPS.blocknote

  override getDefaultProps(): DocumentShape['props'] {
    return defaultShapeProps('blocknote')
  }

  /**
   * Answers the Markdown and not the blocks; a shape that has only blocks gives an empty text.
   */
  override getText({ props }: DocumentShape): string {
    return props.markdown ?? ''
  }

  override component(shape: DocumentShape) {
    return <DocumentShapeEditor editor={this.editor} shape={shape} />
  }
}
