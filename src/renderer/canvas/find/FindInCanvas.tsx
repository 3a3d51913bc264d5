/*
 * Opens a find bar over the canvas and leads from one matching shape to the next. Typing and
 * stepping both search the page afresh, then store the result and its index and show the shape
 * there, which selects it and moves the camera.
 */
import { useMemo, useState } from 'react'
import { type Editor, type TLShapeId, useEditor } from 'tldraw'
import { FindBar } from '../../surface/FindBar.tsx'
import { useFindKey } from '../../surface/use-find-key.ts'
import { useCanvasTask } from '../canvas-task.tsx'
import { consumeCanvasPointer } from '../interaction.ts'
import { centerCameraOnBounds } from '../placement.ts'
import { findShapes, firstInView } from './found-shapes.ts'

/** Farther away nobody can read what was found. */
const READABLE_ZOOM = 0.5

export function FindInCanvas() {
  const editor = useEditor()
  const container = useMemo(() => ({ current: editor.getContainer() }), [editor])
  const { close, request } = useFindKey(container, useCanvasTask().active)
  // Query and finds live in the inner component, so they are dropped when request is back at zero.
  return request > 0 ? <OpenFindBar request={request} onClose={close} /> : null
}

/** Finds a text on the canvas. Each place is selected, so that whoever closes the bar goes on there. */
function OpenFindBar({ onClose, request }: { onClose: () => void; request: number }) {
  const editor = useEditor()
  const [query, setQuery] = useState('')
  const [found, setFound] = useState<readonly TLShapeId[]>([])
  const [index, setIndex] = useState(0)

  const goTo = (shapes: readonly TLShapeId[], next: number) => {
    setFound(shapes)
    setIndex(next)
    show(editor, shapes[next])
  }
  const search = (text: string) => {
    const shapes = findShapes(editor, text)
    // Whoever types on stays where the first letters have led him.
    const same = shapes.indexOf(found[index]!)
    setQuery(text)
    goTo(shapes, same === -1 ? firstInView(editor, shapes) : same)
  }
  const step = (by: 1 | -1) => {
    // Something may have been written, moved or deleted since.
    const shapes = findShapes(editor, query)
    const same = shapes.indexOf(found[index]!)
    // A shape that is gone has left its number to a later one, so that number is taken without a
    // step, or the last if the list has become too short.
    const next = same === -1 ? Math.min(index, shapes.length - 1) : same + by
    // Wraps at both ends: of three, 2 + 1 leads to 0 and 0 - 1 to 2. With nothing found, the 1
    // keeps the remainder from becoming NaN.
    goTo(shapes, (next + shapes.length) % (shapes.length || 1))
  }
  return (
    <div
      className="pointer-events-auto contents"
      onPointerDown={event => consumeCanvasPointer(editor, event)}
    >
      <FindBar
        count={found.length}
        index={index}
        label="Find in canvas"
        query={query}
        request={request}
        onClose={() => {
          onClose()
          // The focus was in the bar, and goes back to the canvas so that its keys work again,
          // without scrolling the page.
          editor.getContainer().focus({ preventScroll: true })
        }}
        onQuery={search}
        onStep={step}
      />
    </div>
  )
}

function show(editor: Editor, id: TLShapeId | undefined): void {
  const bounds = id && editor.getShapePageBounds(id)
  // With nothing found, selection and camera stay as they are.
  if (!bounds) return
  editor.setCurrentTool('select')
  editor.select(id)
  // From half size upwards the user's zoom is kept and only the place changes; below that the
  // camera goes to full size.
  if (editor.getZoomLevel() >= READABLE_ZOOM) centerCameraOnBounds(editor, bounds)
  else
    editor.zoomToBounds(bounds, { animation: { duration: editor.options.animationMediumMs }, targetZoom: 1 })
}
