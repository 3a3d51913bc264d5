/*
 * Draws a glowing ring over frames of the current page, in a layer of its own. The outer component
 * picks the frames from the store, and each border then follows the camera by itself, so moving
 * the canvas doesn't pick them again.
 */
import { Mat, type TLFrameShape, useEditor, useValue } from 'tldraw'
import {
  frameCornerRadiusOf,
  isFrameBorderGlowFading,
  isFrameBorderGlowing,
} from '../../../shared/canvas/shape-style.ts'
import './glow.css'

/** A moving ring of light around frames in which something is going on. */
export function FrameBorderGlowOverlay() {
  const editor = useEditor()
  // The store's query spans all pages, so frames of other pages have to be filtered out.
  const frames = useValue(
    'glowing frames',
    () =>
      editor.store.query
        .records('shape', () => ({ type: { eq: 'frame' } }))
        .get()
        .filter((shape): shape is TLFrameShape => isFrameBorderGlowing(shape))
        .filter(frame => editor.getAncestorPageId(frame) === editor.getCurrentPageId())
        .filter(frame => !editor.isShapeHidden(frame))
        .sort((a, b) => (a.index < b.index ? -1 : 1)),
    [editor],
  )
  if (frames.length === 0) return null
  return (
    <div aria-hidden className="canvas-frame-glow">
      {frames.map(frame => (
        <GlowingBorder key={frame.id} frame={frame} />
      ))}
    </div>
  )
}

function GlowingBorder({ frame }: { frame: TLFrameShape }) {
  const editor = useEditor()
  const { transform, zoom } = useValue('place on the screen', () => {
    const { x, y, z } = editor.getCamera()
    const place = editor.getShapePageTransform(frame)
    // Applied from right to left: place on the page, shift of the camera, zoom. Page x 100 with
    // camera x 20 and zoom 2 lands at 240.
    const matrix = Mat.Compose(Mat.Scale(z, z), Mat.Translate(x, y), place)
    // Half a pixel beyond each edge.
    matrix.e -= (place.a + place.c) / 2
    matrix.f -= (place.b + place.d) / 2
    return { transform: Mat.toCssString(matrix), zoom: z }
  }, [editor, frame])
  // Sizes are divided by the zoom because the transform multiplies them again: at zoom 2 a blur of
  // 6 shows as 12.
  return (
    <div
      data-fading={isFrameBorderGlowFading(frame) || undefined}
      style={{
        borderRadius: frameCornerRadiusOf(frame),
        height: frame.props.h + 1 / zoom,
        transform,
        width: frame.props.w + 1 / zoom,
      }}
    >
      <span style={{ filter: `blur(${12 / zoom}px)` }}>
        <span style={{ borderWidth: 8 / zoom }} />
      </span>
    </div>
  )
}
