/**
 * How a surface of the application lies on the canvas.
 *
 * ```tsx
 * class MapShapeUtil extends EmbeddedShapeUtil<MapShape> { … } // size, outline and resizing by scale
 *
 * const state = useEmbeddedShape(editor, shape) // selected, edited, in full screen
 * <EmbeddedSurface editor={editor} shape={shape} state={state} toolbar={<EmbeddedShapeToolbar … />}>
 *   <div {...useSurfaceInput({ … })}>content, which fills its place</div>
 * </EmbeddedSurface>
 * ```
 *
 * A shape that isn't scaled draws `EmbeddedShapeToolbar` and `EmbeddedShapeFullScreen` itself.
 */

export { EmbeddedShapeFullScreen, keepWheel, keptFromCanvas } from './frame/EmbeddedShapeFullScreen.tsx'
export { EmbeddedShapeToolbar } from './frame/EmbeddedShapeToolbar.tsx'
export { EmbeddedShapeUtil } from './frame/EmbeddedShapeUtil.ts'
export { getScaledContentStyle } from './frame/EmbeddedSurface.tsx'
export { leaveEditedShape } from './frame/editing-shape.ts'
export { moveEmbeddedShape } from './frame/move-embedded-shape.ts'
export { isTakenFromPage, shapePicture, surfaceOf } from './frame/shape-picture.tsx'
export { type EmbeddedShapeState, useEmbeddedShape } from './frame/use-embedded-shape.ts'
