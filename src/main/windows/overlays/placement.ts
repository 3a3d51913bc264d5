import type { Rectangle } from 'electron'

export interface Size {
  width: number
  height: number
}
export interface Point {
  x: number
  y: number
}

export const COMMAND_DIALOG_WIDTH = 680
const COMMAND_DIALOG_TOP = 96

export const CONTEXT_MENU_WIDTH = 340
/** Room around the menu for its shadow and for a submenu that opens upwards. */
const CONTEXT_MENU_ROOM = 120
const CONTEXT_MENU_INSET = 56
const SCREEN_MARGIN = 8
/** A dialog leaves this much of the screen's height free. */
const DIALOG_SCREEN_MARGIN = 48

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))

/** A main window may hang over the screen's edge. Its dialogs don't: most have no frame to pull them back by. */
function onScreen({ height, width, x, y }: Rectangle, workArea: Rectangle): Point {
  return {
    x: Math.round(clamp(x, workArea.x, Math.max(workArea.x, workArea.x + workArea.width - width))),
    y: Math.round(clamp(y, workArea.y, Math.max(workArea.y, workArea.y + workArea.height - height))),
  }
}

export function centredOver(owner: Rectangle, { width, height }: Size, workArea: Rectangle): Point {
  const x = owner.x + (owner.width - width) / 2
  const y = owner.y + (owner.height - height) / 2
  return onScreen({ height, width, x, y }, workArea)
}

/** It is wider than a narrow main window, which may stand at the screen's edge. */
export function commandDialogBounds(owner: Rectangle, height: number, workArea: Rectangle): Rectangle {
  const size = { width: COMMAND_DIALOG_WIDTH, height }
  const x = owner.x + (owner.width - size.width) / 2
  return { ...onScreen({ ...size, x, y: owner.y + COMMAND_DIALOG_TOP }, workArea), ...size }
}

/** The height that a page asks for, as far as the dialog's design and the screen allow. */
export function dialogHeight(wanted: number, minimum: number, workArea: Rectangle): number {
  return clamp(Math.ceil(wanted), minimum, Math.max(minimum, workArea.height - DIALOG_SCREEN_MARGIN))
}

/** Where the menu window goes for a point on the screen, and where in it the menu's corner belongs. */
export function contextMenuPlacement(
  point: Point,
  menuHeight: number,
  workArea: Rectangle,
): { bounds: Rectangle; anchorX: number; anchorY: number } {
  const height = clamp(menuHeight + CONTEXT_MENU_ROOM, 1, Math.max(1, workArea.height - 2 * SCREEN_MARGIN))
  const right = workArea.x + workArea.width - CONTEXT_MENU_WIDTH - SCREEN_MARGIN
  const bottom = workArea.y + workArea.height - height - SCREEN_MARGIN
  const x = Math.round(clamp(point.x - CONTEXT_MENU_INSET, workArea.x + SCREEN_MARGIN, right))
  const y = Math.round(clamp(point.y - CONTEXT_MENU_INSET, workArea.y + SCREEN_MARGIN, bottom))
  // A click at the screen's last pixels lies beyond the window, and the menu would follow it there.
  return {
    bounds: { x, y, width: CONTEXT_MENU_WIDTH, height },
    anchorX: Math.min(point.x - x + 6, CONTEXT_MENU_WIDTH - SCREEN_MARGIN),
    anchorY: Math.min(point.y - y + 8, height - SCREEN_MARGIN),
  }
}
