/** Timings of the sidebar's animations. Durations are seconds where an animation takes them, else milliseconds. */

export const TASK_TREE_LAYOUT = {
  childIndentPx: 13,
  rowHeight: 30,
  transition: {
    height: { duration: 0.1, ease: [0.22, 1, 0.36, 1] },
    opacity: { duration: 0.2, ease: [0.33, 1, 0.68, 1] },
    x: { duration: 0.2, ease: [0.33, 1, 0.68, 1] },
  },
} as const

/** How a new group appears: an empty header, then its content, then a wave over the title. */
export const GROUP_REVEAL_TIMINGS = {
  headerSkeletonDelay: 0.1,
  headerReveal: 1080,
  titleShimmer: 1260,
  settle: 2850,
  namingDeadline: 5000 + 30_000 + 600,
} as const

export const BROWSER_LINK_GROUP_ANIMATION = {
  expansion: { duration: 0.1, ease: [0.16, 1, 0.3, 1] },
  headerFade: { duration: 0.18, ease: [0.16, 1, 0.3, 1] },
  sourceRow: { offsetY: 32, spring: { type: 'spring', stiffness: 360, damping: 26, mass: 0.55 } },
  titleWave: {
    angle: 105,
    baseFontPx: 14,
    durationMs: 1450,
    fallbackTextWidthPx: 96,
    spreadPerCharacterPx: 3,
    maxSpreadPx: 48,
    midRatio: 0.72,
    keyframes: 49,
    peakPx: -2,
    radiusPx: 12,
  },
} as const

export function prefersMotion(): boolean {
  if (typeof window === 'undefined') return false
  return !window.matchMedia?.('(prefers-reduced-motion: reduce)').matches
}

/** Where a Task's row is on screen, if it shows. */
export function taskNodeRect(
  tabId: string,
): { left: number; top: number; width: number; height: number } | undefined {
  const row = document.querySelector(`[data-task-node-id="${CSS.escape(`tab:${tabId}`)}"]`)
  const rect = row?.getBoundingClientRect()
  if (!rect?.width || !rect.height) return undefined
  return { left: rect.left, top: rect.top, width: rect.width, height: rect.height }
}
