/*
 * Sums up the top document as up to six headings, up to four links or controls and up to 4000
 * characters of visible text. It first picks a main part of the page, then walks its elements once
 * for headings and controls, and its text nodes separately. Limits on the nodes visited keep the
 * time short on huge pages, so a summary can be incomplete.
 */
import type { compactText } from './compact-text.ts'

/**
 * Reads a little of a web page for an agent: what the user sees there, and nothing that he has typed. It runs in the
 * page, as text, in a world of its own, and so uses nothing from around it.
 */
export function readPage(compact: typeof compactText): unknown {
  const TEXT = 4000
  const LABEL = 80
  const NOT_TEXT =
    'canvas, noscript, script, style, svg, template, input, textarea, select, option, ' +
    '[contenteditable]:not([contenteditable=false i]), ' +
    '[role=textbox i], [role=searchbox i], [role=combobox i], [role=spinbutton i]'

  // Also where an element around it is hidden.
  const isSeen = (element: Element) =>
    element.checkVisibility({ opacityProperty: true, visibilityProperty: true })

  const textOf = (element: Element, limit = TEXT): string => {
    const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    const chunks: string[] = []
    let left = limit
    for (let count = 0; count < 400 && left > 0 && walker.nextNode(); count++) {
      const parent = walker.currentNode.parentElement
      // `closest` also finds fields further up, so text deep inside an editable area is left out
      // as well.
      if (!parent || parent.closest(NOT_TEXT) || !isSeen(parent)) continue
      const chunk = compact(walker.currentNode.nodeValue ?? '', left)
      if (chunk === '') continue
      chunks.push(chunk)
      // Counts characters as `compactText` does, plus the blank that joins the chunks: with a
      // limit of 80, "Hello" leaves 74.
      left -= [...chunk].length + 1
    }
    return compact(chunks.join(' '), limit)
  }

  const elementsOf = function* (root: Element, limit: number) {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT)
    // Elements are handed out one at a time, so a caller that stops early ends the walk too.
    for (let count = 0; count < limit && walker.nextNode(); count++) yield walker.currentNode as Element
  }

  const labelOf = (element: Element): string => {
    const given = element.getAttribute('aria-label') || element.getAttribute('title')
    if (given) return compact(given, LABEL)
    const field = element.matches('input, textarea, select') ? (element as HTMLInputElement) : undefined
    // A field is named by its first label. Without one the result is empty, because `NOT_TEXT`
    // keeps out the field's own content.
    return textOf(field?.labels?.[0] ?? element, LABEL)
  }

  try {
    if (window.top !== window || !document.body) return null
    let root: Element = document.body
    // The first visible main part or article among the first 120 elements becomes the root;
    // otherwise the whole body stays.
    for (const element of elementsOf(document.body, 120)) {
      if (!element.matches('main, article, [role=main]') || !isSeen(element)) continue
      root = element
      break
    }
    const headings: string[] = []
    const interactiveElements: { href?: string; label?: string; role?: string }[] = []
    for (const element of elementsOf(root, 600)) {
      if (headings.length >= 6 && interactiveElements.length >= 4) break
      // A full list no longer matches, so the costlier visibility check is spared for elements
      // that neither list would take.
      const isHeading = headings.length < 6 && element.matches('h1, h2, h3, [role=heading]')
      const isInteractive =
        interactiveElements.length < 4 && element.matches('a, button, input, textarea, select, [role=button]')
      if (!(isHeading || isInteractive) || !isSeen(element)) continue
      if (isHeading) {
        const text = textOf(element, LABEL)
        // Repeated headings are skipped and don't use up one of the six places.
        if (text !== '' && !headings.includes(text)) headings.push(text)
      }
      if (!isInteractive) continue
      const usual = element.matches('a') ? 'link' : element.matches('button') ? 'button' : ''
      const href = element instanceof HTMLAnchorElement && element.href.length <= 192 ? element.href : ''
      const role = compact(element.getAttribute('role') ?? '', 24) || usual
      const label = labelOf(element)
      if (!label && !role && !href) continue
      // Empty values are left out of the entry, so a present `href`, `label` or `role` has text in
      // it.
      interactiveElements.push({ ...(href && { href }), ...(label && { label }), ...(role && { role }) })
    }
    return { headings, interactiveElements, visibleText: textOf(root) }
  } catch {
    // A page may break anything that it shares with us.
    return null
  }
}
