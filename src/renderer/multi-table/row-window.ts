/*
 * Turns successive scroll offsets into a smoothed speed, and that speed into the number of extra
 * rows to draw ahead. A caller starts from FIRST_SCROLL_SAMPLE and hands each returned sample to
 * the next call. The latest sample, together with the visible range, then gives the row indexes to
 * draw.
 */
import type { Range } from '@tanstack/react-virtual'

/** Which records are drawn around those in view: more of them ahead, the faster the grid is scrolled. */

export const ROW_VIRTUALIZATION_THRESHOLD = 100
export const ROW_HEIGHT_ESTIMATE_PX = 40
export const INITIAL_VIEWPORT_HEIGHT_PX = 600
export const ROW_OVERSCAN = 8
const TRAILING_ROWS = 4
const MIN_LEADING_ROWS = 12
const MAX_LEADING_ROWS = 48
const LEAD_ROWS_PER_VELOCITY = 32
const MAX_SAMPLE_GAP_MS = 120
/** A frame: what a sample counts for when the one before it lies too far back. */
const USUAL_GAP_MS = 16
const MAX_LEAD_GROWTH = 8
const MAX_LEAD_SHRINK = 4

export interface ScrollSample {
  direction: 'backward' | 'forward' | undefined
  leadingRows: number
  offset: number
  sampledAt: number
  velocityRowsPerMs: number
}

export const FIRST_SCROLL_SAMPLE: ScrollSample = {
  direction: undefined,
  leadingRows: MIN_LEADING_ROWS,
  offset: 0,
  sampledAt: 0,
  velocityRowsPerMs: 0,
}

export function sampleScrollVelocity(previous: ScrollSample, offset: number, now: number): ScrollSample {
  const travel = offset - previous.offset
  if (travel === 0) return previous
  const direction = travel > 0 ? 'forward' : 'backward'
  const goesOn = direction === previous.direction
  const sinceLast = now - previous.sampledAt
  // A time of 0 marks the first sample, which has no gap to measure. After a long pause the real
  // gap would make the speed look far too low.
  const isUsable = previous.sampledAt !== 0 && sinceLast > 0 && sinceLast <= MAX_SAMPLE_GAP_MS
  const current = Math.abs(travel) / ROW_HEIGHT_ESTIMATE_PX / (isUsable ? sinceLast : USUAL_GAP_MS)
  const velocityRowsPerMs = goesOn ? previous.velocityRowsPerMs * 0.4 + current * 0.6 : current
  const wanted = Math.ceil(velocityRowsPerMs * LEAD_ROWS_PER_VELOCITY)
  const target = Math.min(MAX_LEADING_ROWS, Math.max(MIN_LEADING_ROWS, wanted))
  const base = goesOn ? previous.leadingRows : MIN_LEADING_ROWS
  // 800 px as the first movement count as 1.25 rows per ms and want 40 rows, but 12 may grow only
  // to 20. At the same pace 28, 36 and 40 follow.
  const leadingRows = Math.max(base - MAX_LEAD_SHRINK, Math.min(base + MAX_LEAD_GROWTH, target))
  return { direction, leadingRows, offset, sampledAt: now, velocityRowsPerMs }
}

export function directionalRowRange(
  { count, endIndex, startIndex }: Pick<Range, 'count' | 'endIndex' | 'startIndex'>,
  { direction, leadingRows }: ScrollSample,
): number[] {
  const [before, after] = {
    backward: [leadingRows, TRAILING_ROWS],
    forward: [TRAILING_ROWS, leadingRows],
    none: [ROW_OVERSCAN, ROW_OVERSCAN],
  }[direction ?? 'none'] as [number, number]
  // Rows 100 to 115 of 1000, going forward with a lead of 20, give 96 to 135. An empty table gives
  // no indexes.
  const first = Math.max(0, startIndex - before)
  const last = Math.min(count - 1, endIndex + after)
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index)
}
