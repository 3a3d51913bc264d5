import type { OfficeLayout } from '../../../shared/office-editor.ts'

/** What lies over the page. The editor is a view of its own above all of it, and has to make room. */
const COVERING = ['dialog', 'alertdialog', 'menu', 'listbox']
  .map(role => `[role="${role}"][data-state="open"]`)
  .join()

const isCovered = () => document.querySelector(COVERING) !== null

/** The place of an element in whole pixels that cover it. */
function boundsOf(element: Element): OfficeLayout['bounds'] {
  const { bottom, left, right, top } = element.getBoundingClientRect()
  const [x, y] = [Math.floor(left), Math.floor(top)]
  return { height: Math.max(0, Math.ceil(bottom) - y), width: Math.max(0, Math.ceil(right) - x), x, y }
}

/** Tells where the editor has to lie, and when it must not be seen. Ends with the answered function. */
export function followOfficePlace(element: Element, tell: (layout: OfficeLayout) => void): () => void {
  let frame: number | undefined
  let told: string | undefined
  const measure = () => {
    frame = undefined
    const layout = { bounds: boundsOf(element), visible: !isCovered() }
    const text = JSON.stringify(layout)
    if (text === told) return
    told = text
    tell(layout)
  }
  const schedule = () => {
    frame ??= requestAnimationFrame(measure)
  }
  const resized = new ResizeObserver(schedule)
  resized.observe(element)
  const changed = new MutationObserver(schedule)
  changed.observe(document.body, {
    attributeFilter: ['data-state', 'style', 'class'],
    childList: true,
    subtree: true,
  })
  window.addEventListener('resize', schedule)
  schedule()
  return () => {
    if (frame !== undefined) cancelAnimationFrame(frame)
    resized.disconnect()
    changed.disconnect()
    window.removeEventListener('resize', schedule)
  }
}
