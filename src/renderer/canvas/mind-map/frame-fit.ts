/** The frame of a map follows its topics. */

const MIND_MAP_FIT_PADDING = 32
/** No smaller change of the frame is worth one. */
const MIND_MAP_FIT_TOLERANCE = 0.5
const MIN_FRAME = { h: 420, w: 640 }

interface Box {
  h: number
  w: number
  x: number
  y: number
}

interface FittedFrame {
  h: number
  /** Where its corner lies in the frame that there was. */
  origin: { x: number; y: number }
  w: number
}

/** The frame around these topics, unless it is the one that they have. */
export function fittedFrame(content: Box, frame: Pick<Box, 'h' | 'w'>): FittedFrame | undefined {
  const w = Math.max(MIN_FRAME.w, content.w + 2 * MIND_MAP_FIT_PADDING)
  const h = Math.max(MIN_FRAME.h, content.h + 2 * MIND_MAP_FIT_PADDING)
  const origin = { x: content.x - (w - content.w) / 2, y: content.y - (h - content.h) / 2 }
  const changes = [origin.x, origin.y, w - frame.w, h - frame.h]
  if (changes.every(change => Math.abs(change) <= MIND_MAP_FIT_TOLERANCE)) return undefined
  return { h, origin, w }
}
