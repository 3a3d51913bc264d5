/*
 * Turns a press on a row of the layer list into a drag. While the pointer moves, the place under
 * it is worked out anew and kept twice: in state, for drawing, and in a variable of the press, for
 * the drop. The document changes only at the end of a drag, and only if there is a target then; a
 * cancelled drag just clears the state.
 */
import { type PointerEvent as ReactPointerEvent, useEffect, useRef, useState } from 'react'
import { type Editor, isShapeId, type TLShapeId } from 'tldraw'
import { followPointer } from '../../controls/follow-pointer.ts'
import { applyLayerDrop, type LayerDropTarget, layerDropTarget } from './layer-drop.ts'
import { canReparentLayer } from './layer-edits.ts'

/** A press that moves less than this is a click. */
const DRAG_DISTANCE = 6

/**
 * Without a target the drag is still on, but letting go would change nothing.
 */
interface LayerDrag {
  id: TLShapeId
  target: LayerDropTarget | undefined
}

/** Drags a row of the list to another place. `hasDragged` tells the click that ends a drag from a real one. */
export function useLayerDrag(editor: Editor) {
  const [drag, setDrag] = useState<LayerDrag>()
  const hasDragged = useRef(false)
  const stop = useRef(() => {})
  // Reads the ref when the component goes, not when it came, so it ends the drag that was started
  // last.
  useEffect(() => () => stop.current(), [])

  const startDrag = (id: TLShapeId, press: ReactPointerEvent) => {
    // Cleared before the early return too, or a click after a press that starts no drag would
    // still count as the end of the former one.
    hasDragged.current = false
    if (press.button !== 0 || editor.isShapeOrAncestorLocked(id)) return
    // `onEnd` belongs to the render in which the press came and would see that render's `drag`, so
    // the latest target is kept here.
    let target: LayerDropTarget | undefined
    stop.current = followPointer(press, {
      consume: event => {
        event.preventDefault()
        editor.markEventAsHandled(event)
      },
      // The list shows what lies under the pointer.
      handle: null,
      // 4 right and 4 down make about 5.7, still a click; 5 and 4 make 6.4, a drag.
      isDrag: ({ x, y }) => Math.hypot(x, y) >= DRAG_DISTANCE,
      onStart: () => {
        hasDragged.current = true
      },
      onMove: event => {
        target = targetUnder(editor, id, event)
        setDrag({ id, target })
      },
      onCancel: () => setDrag(undefined),
      onEnd: () => {
        setDrag(undefined)
        if (target) applyLayerDrop(editor, id, target)
      },
    })
  }
  return { drag, hasDragged, startDrag }
}

function targetUnder(editor: Editor, draggedId: TLShapeId, { clientX, clientY }: PointerEvent) {
  const under = document.elementFromPoint(clientX, clientY)
  const row = under?.closest<HTMLElement>('[data-layer-id]')
  const id = row?.dataset.layerId
  if (row && id && isShapeId(id)) {
    const { height, top } = row.getBoundingClientRect()
    // The height as a share of the row: a pointer at 108 over a row from 100 that is 32 high gives
    // 0.25.
    return layerDropTarget(editor, draggedId, id, (clientY - top) / height)
  }
  // With no row under the pointer, the page itself may take the shape, if it can be given that
  // parent.
  const dragged = editor.getShape(draggedId)
  const parentId = editor.getCurrentPageId()
  const isInList = under?.closest('.canvas-layers__list') !== null && dragged !== undefined
  return isInList && canReparentLayer(editor, dragged, parentId)
    ? ({ kind: 'append', parentId } as const)
    : undefined
}
