/** How a new group appears: an empty title, then its letters, then a wave through them. Milliseconds from its start. */
export const GROUP_REVEAL_TIMINGS = {
  headerReveal: 1080,
  titleShimmer: 1260,
  settle: 2850,
} as const

/** The wave that runs once through the title of a new group. */
export const TITLE_WAVE = {
  angle: 105,
  baseFontPx: 14,
  durationMs: 1450,
  easing: 'cubic-bezier(0.45, 0, 0.55, 1)',
  fallbackTextWidthPx: 96,
  spreadPerCharacterPx: 3,
  maxSpreadPx: 48,
  midRatio: 0.72,
  keyframes: 49,
  peakPx: -2,
  radiusPx: 12,
} as const
