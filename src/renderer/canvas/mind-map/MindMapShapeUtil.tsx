/*
 * Tells tldraw how a mind map behaves as a shape. The usual editing, handles and selection outline
 * are turned off, and the view that it mounts deals with the topics instead. Text and description
 * come from the stored data, so they need no mounted view, whereas a picture is drawn from the
 * live surface if the map is there.
 */
import { Suspense } from 'react'
import type { SvgExportContext, TLShape } from 'tldraw'
import { mindMapTopics } from '../../../shared/canvas/mind-map-data.ts'
import { defaultShapeProps } from '../../../shared/canvas/shape-defaults.ts'
import { CANVAS_SHAPE_PROPS } from '../../../shared/canvas/shape-props.ts'
import { onDemand } from '../../base/on-demand.ts'
import { EmbeddedShapeUtil, surfaceOf } from '../content/index.ts'
import { mapPicture } from './map-picture.tsx'

type MindMapShape = TLShape<'mind-elixir'>

/**
 * Imported dynamically, so the view's code is not part of this module. `component` wraps it in
 * Suspense for the time until it is loaded.
 */
const MindMapShapeView = onDemand(() =>
  import('./MindMapShapeView.tsx').then(module => module.MindMapShapeView),
)

/** A mind map on the canvas. Its root topic is its handle, so it has none around it. */
export class MindMapShapeUtil extends EmbeddedShapeUtil<MindMapShape> {
  /**
   * Saved shapes carry this string, and the lookups of props and defaults use it too, so they have
   * to change together.
   */
  static override type = 'mind-elixir' as const
  static override props = CANVAS_SHAPE_PROPS['mind-elixir']

  override getDefaultProps(): MindMapShape['props'] {
    return defaultShapeProps('mind-elixir')
  }

  /**
   * Keeps tldraw from its own editing state; the view decides by itself when it takes the pointer.
   */
  override canEdit(): boolean {
    return false
  }

  override hideResizeHandles(): boolean {
    return true
  }

  override hideRotateHandle(): boolean {
    return true
  }

  override hideSelectionBoundsBg(): boolean {
    return true
  }

  override hideSelectionBoundsFg(): boolean {
    return true
  }

  /**
   * Without a path tldraw has no outline to draw around the shape.
   */
  override getIndicatorPath(): undefined {
    return undefined
  }

  /** Nobody wants to hear all topics whenever the map is selected. */
  override getAriaDescriptor(shape: MindMapShape): string | undefined {
    // Of 'Plan\nRoof\nWall' only 'Plan' is read out.
    return this.getText(shape).split('\n', 1)[0]
  }

  override getText({ props }: MindMapShape): string {
    return mindMapTopics(props.data)
  }

  override component(shape: MindMapShape) {
    return (
      <Suspense>
        <MindMapShapeView editor={this.editor} shape={shape} />
      </Suspense>
    )
  }

  override toSvg(shape: MindMapShape, context: SvgExportContext) {
    const surface = surfaceOf(this.editor, shape)
    // The root element exists only where the map has been drawn. If the shape is not mounted or
    // its data can't be read, the base class makes the picture.
    return surface?.querySelector('me-root') ? mapPicture(this.editor, surface) : super.toSvg(shape, context)
  }
}
