/** A link to a place further on in the same document, in the pixels of its paper. */
export interface InnerLink {
  height: number
  left: number
  /** How far down it leads. */
  target: number
  text: string
  top: number
  width: number
}

/**
 * The entries of a table of contents, and the like. The frame that is seen can't tell of a click nor be scrolled, so the
 * page lays its own links over them.
 */
export function innerLinksOf(page: Document): InnerLink[] {
  return [...page.querySelectorAll<HTMLElement>('a[data-place]')].flatMap(link => {
    const place = page.getElementById(link.dataset.place!)
    if (!place) return []
    const target = place.getBoundingClientRect().top
    return [...link.getClientRects()]
      .filter(({ width }) => width > 0)
      .map(({ height, left, top, width }) => ({ height, left, target, text: link.textContent, top, width }))
  })
}
