/*
 * Watches the selection in a web page and reports it through a binding as JSON, with the text
 * around it and a description of its element. `take` builds each report from the current range,
 * and `null` says that nothing is selected. Pointer events hold reports back during a drag and
 * send one after the release; other changes are reported at once. Only the top document reports
 * selections, while frames inside it merely clear the last one.
 */
import type { compactText } from './compact-text.ts'

/**
 * Tells what the user has selected on a web page, whenever that changes. It runs in every document, as text, in a world
 * of its own, and so uses nothing from around it.
 */
export function observeSelection(compact: typeof compactText, binding: string): void {
  // Without the binding there is nobody to tell, so no listeners are added.
  const report = (globalThis as unknown as Record<string, ((text: string) => void) | undefined>)[binding]
  if (!report) return
  const TEXT = 12_000
  const NODES = 60
  const ANCHOR = 160
  // More raw text than needed, 160 * 8 = 1280, because runs of white space shrink to one blank
  // later.
  const ANCHOR_SEED = ANCHOR * 8
  const NOT_TEXT = 'canvas, noscript, script, style, svg, template, textarea, select'
  /** What the user has typed goes along only when he has selected it himself. */
  const FIELDS =
    '[contenteditable]:not([contenteditable=false i]), ' +
    '[role=textbox i], [role=searchbox i], [role=combobox i], [role=spinbutton i]'

  const tell = (selection: unknown) => {
    try {
      report(JSON.stringify(selection))
    } catch {
      // Nothing of ours may break the page.
    }
  }
  const nothing = () => tell(null)
  // A press inside a frame means the user has turned away from what was selected before, so the
  // last report is withdrawn.
  if (window.top !== window) {
    window.addEventListener('pointerdown', nothing, true)
    window.addEventListener('pointercancel', nothing, true)
    return
  }

  const elementOf = (node: Node | null): Element | null =>
    node instanceof Element ? node : (node?.parentElement ?? null)

  const isSeen = ({ parentElement }: Node): boolean =>
    parentElement !== null &&
    !parentElement.closest(NOT_TEXT) &&
    // Also where an element around it is hidden.
    parentElement.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  // Stricter than `isSeen`: surrounding text is taken without the user's doing, so what stands in
  // editable fields is left out. `selectedText` uses `isSeen` alone, since there he chose the text
  // himself.
  const isContext = (node: Node) => isSeen(node) && !node.parentElement?.closest(FIELDS)

  const selectedText = (range: Range): string => {
    const root = range.commonAncestorContainer
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
    // A text node is its own root.
    let node: Node | null = root.nodeType === Node.TEXT_NODE ? root : null
    if (!node) {
      // When a range starts in an element, its offset counts children, not characters. The walk
      // starts at that child, or at the first text after it when the child isn't text.
      const start = range.startContainer
      const first = start.nodeType === Node.TEXT_NODE ? start : (start.childNodes[range.startOffset] ?? start)
      walker.currentNode = first
      node = first.nodeType === Node.TEXT_NODE ? first : walker.nextNode()
    }
    const text: string[] = []
    // `text` holds single characters, so its length is the count so far. Hidden nodes add nothing
    // but count towards the 60, which bounds the work on huge pages.
    for (let count = 0; node && count < NODES && text.length < TEXT; count++) {
      if (!range.intersectsNode(node)) break
      const value = isSeen(node) ? (node.nodeValue ?? '') : ''
      const from = node === range.startContainer ? range.startOffset : 0
      const to = node === range.endContainer ? range.endOffset : value.length
      const left = TEXT - text.length
      // A character takes at most two UTF-16 units, so 2 * `left` units are enough to fill the
      // rest. With 3 left, 6 units hold even three emoji, and splitting by character doesn't cut
      // one in half.
      text.push(...[...value.slice(from, Math.min(to, from + 2 * left))].slice(0, left))
      node = node === root ? null : walker.nextNode()
    }
    return text.join('')
  }

  const textOf = (element: Element, limit: number): string => {
    const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    let text = ''
    // The blank before each node keeps words of neighbouring elements apart. Raw text of twice the
    // limit is usually enough after compacting.
    for (let count = 0; count < NODES && text.length < 2 * limit && walker.nextNode(); count++) {
      if (isContext(walker.currentNode)) text += ` ${walker.currentNode.nodeValue}`
    }
    return compact(text, limit)
  }

  const roleOf = (element: Element): string => {
    const given = compact(element.getAttribute('role') ?? '', 100)
    if (given) return given
    if (element.matches('a[href]')) return 'link'
    if (element.matches('button, input[type=button], input[type=submit], input[type=reset]')) return 'button'
    if (element.matches('input')) return element.matches('[type=checkbox]') ? 'checkbox' : 'input'
    if (element.matches('textarea')) return 'textbox'
    if (element.matches('select')) return 'combobox'
    return element.matches('h1, h2, h3, h4, h5, h6') ? 'heading' : ''
  }

  const describe = (node: Node | null) => {
    const around = elementOf(node)
    // Text often sits in a plain `span`, so the nearest element that says something is described
    // instead, or the element itself when there is none.
    const element =
      around?.closest(
        'a, button, input, textarea, select, summary, [role], [aria-label], [title], h1, h2, h3, h4, h5, h6, article, section, li, td, th, p',
      ) ?? around
    if (!element) return undefined
    const role = roleOf(element)
    const given = compact(element.getAttribute('aria-label') || element.getAttribute('title') || '', 500)
    const HEADING = 'h1, h2, h3, h4, h5, h6, [role=heading]'
    // The heading that the node lies in, or else the first one inside the nearest section,
    // article, main part or list item.
    const heading =
      element.closest(HEADING) ??
      element.closest('article, section, main, [role=main], li')?.querySelector(HEADING)
    const link = element.closest('a')
    // An address that is too long is left out rather than cut, as a cut one would lead elsewhere.
    // Only links and buttons are named by their own text.
    return {
      accessibleName: given || (/^(?:link|button)$/.test(role) ? textOf(element, 500) : ''),
      heading: heading ? textOf(heading, 500) : '',
      href: link && link.href.length <= 2048 ? link.href : '',
      role,
      tagName: element.tagName.slice(0, 64).toLowerCase(),
    }
  }

  /** The text before or after the selection, by which the quote can be found again. */
  const textBeside = (node: Node, offset: number, side: 'after' | 'before'): string => {
    const isBefore = side === 'before'
    const isText = node.nodeType === Node.TEXT_NODE
    const value = isText && isContext(node) ? (node.nodeValue ?? '') : ''
    // With "two" selected in "one two three", the offsets are 4 and 7. The slices are "one " and "
    // three", and compacting makes them "one" and "three".
    let text = isBefore
      ? value.slice(Math.max(0, offset - ANCHOR_SEED), offset)
      : value.slice(offset, offset + ANCHOR_SEED)
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    // In an element the offset lies between children: the one before it is at `offset - 1`, the
    // one after it at `offset`.
    const child = isText ? undefined : node.childNodes[isBefore ? offset - 1 : offset]
    walker.currentNode = child ?? node
    if (child?.nodeType === Node.TEXT_NODE && isContext(child)) text = child.nodeValue ?? ''
    for (let count = 0; count < NODES && text.length < ANCHOR_SEED; count++) {
      const next = isBefore ? walker.previousNode() : walker.nextNode()
      if (!next) break
      if (!isContext(next)) continue
      // Going backwards, each node found stands earlier in the document, so it is put in front to
      // keep the reading order.
      text = isBefore ? `${next.nodeValue}${text}` : `${text}${next.nodeValue}`
    }
    const all = [...compact(text, 2 * ANCHOR_SEED)]
    // Keeps the 160 characters nearest to the selection: the end of what precedes it, the start of
    // what follows.
    return (isBefore ? all.slice(-ANCHOR) : all.slice(0, ANCHOR)).join('')
  }

  const take = () => {
    try {
      const selection = window.getSelection()
      if (!selection || selection.isCollapsed || selection.rangeCount === 0) return nothing()
      const range = selection.getRangeAt(0)
      const prefix = textBeside(range.startContainer, range.startOffset, 'before')
      const suffix = textBeside(range.endContainer, range.endOffset, 'after')
      // An `anchor` or `element` that is undefined disappears in `JSON.stringify`.
      tell({
        anchor: prefix || suffix ? { prefix, suffix } : undefined,
        element: describe(selection.anchorNode),
        text: selectedText(range),
      })
    } catch {
      // Withdraws the last report, so that a failed reading doesn't leave an older selection
      // standing.
      nothing()
    }
  }

  let isPointerDown = false
  const endPointer = () => {
    isPointerDown = false
  }
  // These listen in the capture phase, so a handler further down that stops the event doesn't keep
  // it from them.
  window.addEventListener(
    'pointerdown',
    () => {
      isPointerDown = true
      nothing()
    },
    true,
  )
  window.addEventListener(
    'pointerup',
    () => {
      endPointer()
      // Waits for the next frame, so that the browser can first apply what the release does to the
      // selection.
      requestAnimationFrame(take)
    },
    true,
  )
  window.addEventListener(
    'pointercancel',
    () => {
      endPointer()
      nothing()
    },
    true,
  )
  document.addEventListener('selectionchange', () => {
    // A drag changes the selection many times and is read once at its end. Changes by keyboard or
    // script come through here.
    if (!isPointerDown) take()
  })
  // The script can also start in a document that is already open, where something may be selected.
  take()
}
