import { type CSSProperties, type ReactNode, useRef } from 'react'
import { type Editor, HTMLContainer } from 'tldraw'
import { getShapeScale, type ScaledShape } from '../../../../shared/canvas/shape-scale.ts'
import { EmbeddedShapeFullScreen } from './EmbeddedShapeFullScreen.tsx'
import { BorrowedContent, ContentHome, useContentHost } from './MovedContent.tsx'
import type { EmbeddedShapeState } from './use-embedded-shape.ts'
import './embedded-shapes.css'

export interface EmbeddedSurfaceProps {
  /** Fills its place: the shape, or the full screen. It is never made anew between the two. */
  children: ReactNode
  editor: Editor
  shape: ScaledShape
  state: EmbeddedShapeState
  /** An `EmbeddedShapeToolbar`. */
  toolbar: ReactNode
}

/** A surface of the application as the body of a shape. */
export function EmbeddedSurface({ children, editor, shape, state, toolbar }: EmbeddedSurfaceProps) {
  const { expanded, isSelected } = state
  const host = useContentHost()
  const homeRef = useRef<HTMLDivElement>(null)
  return (
    <>
      {/* Also while only the canvas uses the presses: else they would go to a surface that lies below. */}
      <HTMLContainer style={{ pointerEvents: 'all' }}>
        <div style={getScaledContentStyle(shape)}>
          <ContentHome homeRef={homeRef} host={host}>
            {children}
          </ContentHome>
        </div>
      </HTMLContainer>
      {isSelected && !expanded && toolbar}
      {expanded && (
        <EmbeddedShapeFullScreen editor={editor} toolbar={toolbar}>
          <BorrowedContent homeRef={homeRef} host={host} />
        </EmbeddedShapeFullScreen>
      )}
    </>
  )
}

export function getScaledContentStyle(shape: ScaledShape): CSSProperties {
  const { x, y } = getShapeScale(shape)
  const { h, w } = shape.props
  return { height: h, transform: `scale(${x}, ${y})`, transformOrigin: 'top left', width: w }
}
