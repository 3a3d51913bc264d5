/** Blocks that are costly to draw wait until somebody is about to see them. */

/** Two heights of what scrolls, above and below. */
const MARGIN = '200% 0px'

/** Sent to what a document scrolls in: everything is drawn at once, as for paper. */
export const PRINT_HYDRATE = 'corvana-document-print-hydrate'

type Tell = (isNear: boolean) => void

const observers = new WeakMap<Element | Document, IntersectionObserver>()
const watchers = new Map<Element, Set<Tell>>()
/** Those that only wait for the first time. */
const waitingOnce = new Set<{ act: () => void; element: Element }>()
let waiting: (() => void)[] = []

/** Documents scroll in this. */
export const scrollContainerOf = (element: Element): HTMLElement | null =>
  element.closest<HTMLElement>('.workspace-document-editor')

/**
 * Tells when an element comes near the visible part of its document, and when it goes. It needn't be on the page yet.
 * Stops with the answered function.
 */
export function watchNear(element: Element, tell: Tell): () => void {
  if (typeof IntersectionObserver === 'undefined') {
    tell(true)
    return () => undefined
  }
  let stop = () => {}
  let isStopped = false
  if (waiting.length === 0) {
    requestAnimationFrame(() => {
      const starts = waiting
      waiting = []
      for (const start of starts) start()
    })
  }
  waiting.push(() => {
    if (!isStopped) stop = observe(element, tell)
  })
  return () => {
    isStopped = true
    stop()
  }
}

/** Calls once, the first time that the element is near. */
export function whenNear(element: Element, act: () => void): () => void {
  let stopWatching = () => {}
  const once = {
    act: () => {
      stop()
      act()
    },
    element,
  }
  const stop = () => {
    waitingOnce.delete(once)
    stopWatching()
  }
  waitingOnce.add(once)
  stopWatching = watchNear(element, isNear => {
    if (isNear && waitingOnce.has(once)) once.act()
  })
  return stop
}

function observe(element: Element, tell: Tell): () => void {
  // What is inside a block may have no size before it is drawn.
  const target = element.closest('.bn-editor > .bn-block-group > .bn-block-outer') ?? element
  const root = scrollContainerOf(element)
  const place = root ?? document
  let observer = observers.get(place)
  if (!observer) {
    observer = new IntersectionObserver(
      entries => {
        for (const { isIntersecting, target: seen } of entries) {
          for (const tellOne of [...(watchers.get(seen) ?? [])]) tellOne(isIntersecting)
        }
      },
      { root, rootMargin: MARGIN },
    )
    observers.set(place, observer)
    root?.addEventListener(PRINT_HYDRATE, event => {
      if (event.target !== root) return
      for (const once of [...waitingOnce]) if (root.contains(once.element)) once.act()
    })
  }
  const others = watchers.get(target) ?? new Set()
  watchers.set(target, others.add(tell))
  // Who comes later to the same block is told, too.
  observer.unobserve(target)
  observer.observe(target)
  return () => {
    others.delete(tell)
    if (others.size > 0) return
    watchers.delete(target)
    observer.unobserve(target)
  }
}
