import type { PointerEvent as ReactPointerEvent } from 'react'
import { type Editor, type TLParentId, type TLShape, Vec, type VecLike } from 'tldraw'
import { followPointer } from '../../../controls/follow-pointer.ts'
import { consumeCanvasPointer } from '../../interaction.ts'

/** Moving a shape by its toolbar or its background, where the canvas doesn't hear of the pointer. */

/** In page units, so it counts what can be seen of a move. */
const MOVE_THRESHOLD = 2
const MIN_ZOOM = 0.001

type AnyPointerEvent = PointerEvent | ReactPointerEvent

/** Keeps an event from the canvas, and from what the browser would do with it. */
export function consumeCanvasEvent(
  editor: Editor,
  event: Parameters<typeof consumeCanvasPointer>[1] & { preventDefault: () => void },
): void {
  event.preventDefault()
  consumeCanvasPointer(editor, event)
}

export function clientToPagePoint(editor: Editor, { clientX, clientY }: AnyPointerEvent): Vec {
  return Vec.From(editor.screenToPage({ x: clientX, y: clientY }))
}

interface PlacedShape {
  editor: Editor
  pagePoint: VecLike
  shape: Pick<TLShape, 'id'>
}

/** The shape's origin lies there afterwards, whatever it is in. */
export function moveShapeToPagePoint({ editor, pagePoint, shape: { id } }: PlacedShape): void {
  const shape = editor.getShape(id)
  if (!shape) return
  const { x, y } = editor.getPointInParentSpace(shape, pagePoint)
  editor.updateShape({ id, type: shape.type, x, y })
}

/** Puts a shape that is being moved into the frame under the pointer, or takes it out of the one that it leaves. */
export function reparentDraggedShape({ editor, pagePoint, shape: { id } }: PlacedShape): void {
  const shape = editor.getShape(id)
  const target = shape && !shape.isLocked ? dropTarget(editor, shape, pagePoint) : undefined
  editor.setHintingShapes(target ? [target.id] : [])
  if (!shape || shape.isLocked) return
  if (target) moveInto(editor, shape, target.id)
  else if (mayLeave(editor, shape)) moveInto(editor, shape, editor.getCurrentPageId())
}

function dropTarget(editor: Editor, shape: TLShape, pagePoint: VecLike): TLShape | undefined {
  const target = editor.getDraggingOverShape(Vec.From(pagePoint), [shape])
  if (!target || target.id === shape.id || editor.hasAncestor(target, shape.id)) return undefined
  return editor.getShapeUtil(target).canReceiveNewChildrenOfType(target, shape.type) ? target : undefined
}

function mayLeave(editor: Editor, shape: TLShape): boolean {
  const parent = editor.getShapeParent(shape)
  if (!parent || !editor.isShapeFrameLike(parent)) return false
  return editor.getShapeUtil(parent).canRemoveChildrenOfType(parent, shape.type)
}

function moveInto(editor: Editor, shape: TLShape, parentId: TLParentId): void {
  if (shape.parentId !== parentId) editor.reparentShapes([shape.id], parentId)
}

/** Begins with a press on a handle. The answered function ends the move early; there is none when none began. */
export function moveEmbeddedShape({
  editor,
  event: press,
  shape: { id },
}: {
  editor: Editor
  event: AnyPointerEvent
  shape: Pick<TLShape, 'id'>
}): (() => void) | undefined {
  const shape = editor.getShape(id)
  if (press.button !== 0 || !shape) return undefined
  consumeCanvasEvent(editor, press)
  const before = editor.markHistoryStoppingPoint('move-embedded-shape')
  const { clientX, clientY } = press
  const start = editor.getShapePageTransform(shape).point()
  let isMoving = false

  const move = (event: PointerEvent) => {
    const offset = new Vec(event.clientX - clientX, event.clientY - clientY).div(
      Math.max(MIN_ZOOM, editor.getZoomLevel()),
    )
    isMoving ||= Math.max(Math.abs(offset.x), Math.abs(offset.y)) > MOVE_THRESHOLD
    if (!isMoving) return
    editor.run(() => {
      // First, for the place is one in the new parent.
      reparentDraggedShape({ editor, pagePoint: clientToPagePoint(editor, event), shape })
      moveShapeToPagePoint({ editor, pagePoint: Vec.Add(start, offset), shape })
    })
  }
  const leave = () => {
    if (isMoving) editor.setHintingShapes([])
    isMoving = false
  }
  const stop = followPointer(press, {
    consume: event => consumeCanvasEvent(editor, event),
    onMove: move,
    onCancel: () => {
      editor.bailToMark(before)
      leave()
    },
    onEnd: (_, event) => {
      // Of a press that was no move, too: the canvas hasn't heard of its beginning.
      consumeCanvasEvent(editor, event)
      if (isMoving) reparentDraggedShape({ editor, pagePoint: clientToPagePoint(editor, event), shape })
      leave()
    },
  })
  return () => {
    stop()
    leave()
  }
}
