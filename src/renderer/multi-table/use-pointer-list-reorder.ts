/*
 * Turns a press on a handle into a vertical drag. While the pointer moves, the item under it
 * becomes the drop target, and the release hands both ids and the side to `onReorder`. The list
 * isn't reordered here: the returned state is only for drawing the drag.
 */
import { type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { followPointer } from '../controls/follow-pointer.ts'
import { type ListDropTarget, type VerticalSide, verticalDropSide } from './reorder.ts'

const REORDER_DRAG_THRESHOLD_PX = 4

export interface PointerListReorder {
  draggingId: string | undefined
  dropTarget: ListDropTarget | undefined
  /** For the press on an item's handle. Items carry `data-multi-table-reorder-item` with their id. */
  startReorder: (event: PointerEvent, id: string) => void
}

/** Lets the items of a vertical list be dragged by their handles. */
export function usePointerListReorder({
  listRef,
  onReorder,
}: {
  listRef: RefObject<HTMLElement | null>
  onReorder: (draggedId: string, targetId: string, side: VerticalSide) => void
}): PointerListReorder {
  const [draggingId, setDraggingId] = useState<string>()
  const [dropTarget, setDropTarget] = useState<ListDropTarget>()
  const latest = useRef(onReorder)
  // A drag outlasts renders, so the release calls the handler of the latest one instead of the one
  // from the press.
  latest.current = onReorder
  const stop = useRef<() => void>(undefined)
  useEffect(() => () => stop.current?.(), [])

  function startReorder(press: PointerEvent, id: string) {
    if (press.button !== 0) return
    // Kept beside the state, because the callbacks of this press would still see the `dropTarget`
    // of the render that they were created in.
    let target: ListDropTarget | undefined
    const leave = () => {
      setDraggingId(undefined)
      setDropTarget(undefined)
    }
    stop.current = followPointer(press, {
      isDrag: ({ y }) => y >= REORDER_DRAG_THRESHOLD_PX,
      onStart: () => setDraggingId(id),
      onMove: ({ clientY }) => {
        target = itemAt(listRef.current, clientY)
        setDropTarget(target?.id === id ? undefined : target)
      },
      onCancel: leave,
      onEnd: () => {
        if (target && target.id !== id) latest.current(id, target.id, target.side)
        leave()
      },
    })
  }

  return { draggingId, dropTarget, startReorder }
}

/**
 * Both edges count, so where two items touch, the first in the page wins. In a gap or beyond the
 * list there is no target, and a release there moves nothing.
 */
function itemAt(list: Element | null, y: number): ListDropTarget | undefined {
  for (const item of list?.querySelectorAll('[data-multi-table-reorder-item]') ?? []) {
    const { bottom, top } = item.getBoundingClientRect()
    const id = item.getAttribute('data-multi-table-reorder-item')
    if (id !== null && y >= top && y <= bottom) return { id, side: verticalDropSide(y, item) }
  }
  return undefined
}
