import { EventEmitter } from 'node:events'
import type { Rectangle } from './view.ts'

/** The screen that windows lie on. Whoever shows them to a person makes it as large and as dense as it is seen. */
export const WORK_AREA: Rectangle = { x: 0, y: 0, width: 1920, height: 1080 }
/** Of those that the desktop draws above a window. */
export const TITLE_BAR_HEIGHT = 30
export const SCREEN = {
  /** How many points lie side by side where a page counts one. */
  density: 1,
  /** Whether a person looks at pictures of it. */
  isSeen: false,
}

const display = {
  id: 1,
  bounds: WORK_AREA,
  workArea: WORK_AREA,
  size: WORK_AREA,
  workAreaSize: WORK_AREA,
  get scaleFactor() {
    return SCREEN.density
  },
  rotation: 0,
}
export const screen = Object.assign(new EventEmitter(), {
  getPrimaryDisplay: () => display,
  getAllDisplays: () => [display],
  getDisplayMatching: () => display,
  getDisplayNearestPoint: () => display,
  getCursorScreenPoint: () => ({ x: 0, y: 0 }),
})
