import { prefersMotion } from '../../controls/prefers-motion.ts'

export const OUTLINE_SCROLL_DURATION_MS = 280
export const OUTLINE_TOP_OFFSET = 96
export const OUTLINE_SCROLL_TOLERANCE = 1

/** What comes into view gets its real height, which moves what is below. */
const SETTLING_FRAMES = 12

const easeInOut = (time: number): number => (time < 0.5 ? 4 * time ** 3 : 1 - (2 - 2 * time) ** 3 / 2)

/** The block's outermost element, whose place is known also while its content isn't drawn. */
export function blockElement(container: HTMLElement, id: string): HTMLElement | null {
  return container.querySelector(`.bn-block-outer[data-id="${CSS.escape(id)}"]`)
}

/**
 * Scrolls until a block stands at its place below the upper edge. The answered function stops that; `onEnd` is told
 * where the container stands, or nothing when the block has gone.
 */
export function scrollToBlock(
  container: HTMLElement,
  id: string,
  onEnd: (scrollTop?: number) => void,
): () => void {
  const start = performance.now()
  const from = container.scrollTop
  const duration = prefersMotion() ? OUTLINE_SCROLL_DURATION_MS : 0
  let settled = 0
  let frame = 0
  const step = () => {
    const element = blockElement(container, id)
    if (!element) return onEnd()
    const top = element.getBoundingClientRect().top - container.getBoundingClientRect().top
    const lowest = container.scrollHeight - container.clientHeight
    const target = Math.min(lowest, Math.max(0, container.scrollTop + top - OUTLINE_TOP_OFFSET))
    const progress = duration === 0 ? 1 : Math.min(1, (performance.now() - start) / duration)
    const isThere = Math.abs(target - container.scrollTop) < OUTLINE_SCROLL_TOLERANCE
    if (progress === 1 && isThere && settled > 1) return onEnd(container.scrollTop)
    container.scrollTop = from + (target - from) * easeInOut(progress)
    if (progress === 1 && settled++ > SETTLING_FRAMES) return onEnd(container.scrollTop)
    frame = requestAnimationFrame(step)
  }
  step()
  return () => cancelAnimationFrame(frame)
}
