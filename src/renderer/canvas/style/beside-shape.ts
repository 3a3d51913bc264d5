import { type RefObject, useMemo } from 'react'
import { type Editor, useEditor } from 'tldraw'
import { coveredEdges } from '../covered-edges.ts'

/** From the bar, the shape and the edges of the canvas. */
export const MENU_GAP = 10

/**
 * What a menu of the bar is centred on. Over a small shape it would hide the very colours and lines that are being chosen,
 * so it stands beside that where there is room, and else at its button.
 */
function anchorBesideShape(editor: Editor, button: DOMRect, width: number): DOMRect {
  const shape = editor.getSelectionScreenBounds()
  const view = editor.getViewportScreenBounds()
  const covered = coveredEdges(editor)
  if (!shape || shape.w > 2 * width) return button
  const first = view.x + covered.left + MENU_GAP
  const last = view.maxX - covered.right - MENU_GAP - width
  const centred = button.x + (button.width - width) / 2
  const [left] = [shape.x - MENU_GAP - width, shape.maxX + MENU_GAP]
    .filter(x => x >= first && x <= last)
    .sort((a, b) => Math.abs(a - centred) - Math.abs(b - centred))
  return left === undefined ? button : new DOMRect(left, button.y, width, button.height)
}

/** For `PopoverAnchor`, with the width that the menu is going to have. */
export function useAnchorBesideShape(button: RefObject<HTMLElement | null>, width: number) {
  const editor = useEditor()
  return useMemo(() => {
    const getBoundingClientRect = () =>
      anchorBesideShape(editor, button.current?.getBoundingClientRect() ?? new DOMRect(), width)
    return { current: { getBoundingClientRect } }
  }, [button, editor, width])
}
