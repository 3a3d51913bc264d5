const MIN_WIDTH = 64

export interface WidthPull {
  isCentred: boolean
  /** No wider than the text. */
  maxWidth: number
  /** How much larger the document is drawn than it is, as on a canvas. */
  scale: number
  side: 'left' | 'right'
  startWidth: number
}

/** The width of a picture whose corner was pulled so far. Both sides of a centred one move. */
export function pulledWidth(
  { isCentred, maxWidth, scale, side, startWidth }: WidthPull,
  travel: number,
): number {
  const outwards = ((side === 'left' ? -travel : travel) / scale) * (isCentred ? 2 : 1)
  return Math.max(MIN_WIDTH, Math.min(maxWidth, Math.round(startWidth + outwards)))
}
