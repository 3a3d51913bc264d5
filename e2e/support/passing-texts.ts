import type { Page } from 'playwright-core'

/**
 * Notes what the page shows from now on, also what is gone before anyone could look: texts, and the names that elements
 * have for assistive technology. Answers all of it so far, a line each.
 */
export async function notePassingTexts(page: Page): Promise<() => Promise<string>> {
  const noted = await page.evaluateHandle(() => {
    const texts = new Set<string>()
    const note = (node: Node) => {
      const element = node instanceof Element ? node : node.parentElement
      if (!element) return
      texts.add(element.textContent ?? '')
      for (const named of [element, ...element.querySelectorAll('[aria-label]')])
        texts.add(named.getAttribute('aria-label') ?? '')
    }
    new MutationObserver(changes => {
      for (const { addedNodes, target, type } of changes)
        for (const node of type === 'childList' ? addedNodes : [target]) note(node)
    }).observe(document.body, {
      attributeFilter: ['aria-label'],
      characterData: true,
      childList: true,
      subtree: true,
    })
    return texts
  })
  return () => noted.evaluate(texts => [...texts].join('\n'))
}
