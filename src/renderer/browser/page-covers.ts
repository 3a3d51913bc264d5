import { type RefObject, useEffect, useState } from 'react'

/** What the application shows over a Task, and which a web page would hide. */
const DIALOGS_AND_MENUS = '[role=dialog], [role=alertdialog], [role=menu], [role=listbox]'
const NOTICES = '[data-sonner-toast]:not([data-removed=true])'
const NOTICE_GAP = 8
/** Menus find their place, and notices move aside, in the first moments. */
const LOOK_AGAIN_MS = [40, 250]

export interface PageCovers {
  /** A dialog or a menu reaches over the place. */
  isCovered: boolean
  /** How far notices reach into it from above. */
  noticeHeight: number
}

const NOTHING: PageCovers = { isCovered: false, noticeHeight: 0 }

function overlaps(place: DOMRect, other: DOMRect): boolean {
  return (
    other.width > 0 &&
    other.height > 0 &&
    other.left < place.right &&
    other.right > place.left &&
    other.top < place.bottom &&
    other.bottom > place.top
  )
}

export function coversOf(place: HTMLElement): PageCovers {
  const box = place.getBoundingClientRect()
  if (box.width === 0 || box.height === 0) return NOTHING
  const over = (selector: string) =>
    [...document.querySelectorAll(selector)]
      // Surfaces that are not shown may keep their place.
      .filter(element => !place.contains(element) && element.checkVisibility({ visibilityProperty: true }))
      .map(element => element.getBoundingClientRect())
      .filter(other => overlaps(box, other))
  const notices = over(NOTICES)
  const lowest = Math.max(box.top, ...notices.map(notice => notice.bottom + NOTICE_GAP))
  return {
    isCovered: over(DIALOGS_AND_MENUS).length > 0,
    noticeHeight: Math.round(Math.min(lowest - box.top, box.height)),
  }
}

/** Follows what lies over the place while a web page is shown there. */
export function usePageCovers(place: RefObject<HTMLElement | null>, isShown: boolean): PageCovers {
  const [covers, setCovers] = useState(NOTHING)
  useEffect(() => {
    if (!isShown) return setCovers(NOTHING)
    let frame = 0
    let timers: ReturnType<typeof setTimeout>[] = []
    const look = () => {
      frame = 0
      const now = place.current ? coversOf(place.current) : NOTHING
      setCovers(before =>
        before.isCovered === now.isCovered && before.noticeHeight === now.noticeHeight ? before : now,
      )
    }
    const lookSoon = () => {
      frame ||= requestAnimationFrame(look)
      timers.forEach(clearTimeout)
      timers = LOOK_AGAIN_MS.map(delay => setTimeout(look, delay))
    }
    const observer = new MutationObserver(lookSoon)
    observer.observe(document.body, {
      attributeFilter: ['data-expanded', 'data-removed'],
      childList: true,
      subtree: true,
    })
    lookSoon()
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
      timers.forEach(clearTimeout)
    }
  }, [isShown, place])
  return covers
}
