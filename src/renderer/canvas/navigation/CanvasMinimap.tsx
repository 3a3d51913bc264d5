import { type PointerEvent, useMemo, useRef } from 'react'
import { type BoxLike, useEditor, useValue } from 'tldraw'
import { isCanvasInteractionBusy } from '../interaction.ts'
import {
  layOutMinimap,
  MINIMAP_HEIGHT,
  MINIMAP_WIDTH,
  minimapPath,
  pagePointInMinimap,
  unionOf,
} from './minimap-layout.ts'

interface Drawn {
  all: BoxLike | undefined
  boxes: readonly BoxLike[]
}

/** The whole page at a glance. A press in it brings that place into view. */
export function CanvasMinimap() {
  const editor = useEditor()
  const last = useRef<Drawn>({ all: undefined, boxes: [] })
  // What is dragged jumps to its new place when it is let go.
  const drawn = useValue('drawn shapes', () => {
    if (isCanvasInteractionBusy(editor)) return last.current
    const boxes = editor.getCurrentPageShapes().flatMap(shape => editor.getShapePageBounds(shape) ?? [])
    last.current = { all: unionOf(boxes), boxes }
    return last.current
  }, [editor])
  const viewport = useValue('viewport', () => editor.getViewportPageBounds(), [editor])
  const isMoving = useValue('moving', () => editor.getCameraState() === 'moving', [editor])
  const layout = layOutMinimap(viewport, drawn.all)
  const { contentBounds, offsetX, offsetY, scale } = layout

  // With the scale of a moment ago small shapes are a little off, which nobody sees in a moving map.
  const pathScale = useRef(scale)
  if (!isMoving) pathScale.current = scale
  const shownScale = pathScale.current
  const path = useMemo(() => minimapPath(drawn.boxes, shownScale), [drawn, shownScale])

  const goTo = ({ clientX, clientY, currentTarget }: PointerEvent<SVGSVGElement>) => {
    const { left, top } = currentTarget.getBoundingClientRect()
    const animation = { duration: editor.options.animationMediumMs }
    editor.centerOnPoint(pagePointInMinimap(layout, clientX - left, clientY - top), { animation })
  }
  return (
    <div className="canvas-minimap">
      <svg
        role="img"
        aria-label="Minimap"
        height={MINIMAP_HEIGHT}
        viewBox={`0 0 ${MINIMAP_WIDTH} ${MINIMAP_HEIGHT}`}
        width={MINIMAP_WIDTH}
        onPointerDown={event => {
          event.currentTarget.setPointerCapture(event.pointerId)
          goTo(event)
        }}
        onPointerMove={event => {
          if (event.buttons === 1) goTo(event)
        }}
      >
        <path
          d={path}
          transform={`translate(${offsetX - contentBounds.x * scale} ${offsetY - contentBounds.y * scale}) scale(${scale})`}
        />
      </svg>
    </div>
  )
}
