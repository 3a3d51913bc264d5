import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type axe from 'axe-core'
import type { Page } from 'playwright-core'

const source = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** What an accessibility check finds wrong within the selected part of a page, a line for each element. */
export function accessibilityFaults(page: Page, within = 'body'): Promise<string[]> {
  return page.evaluate(
    async ([source, selector]) => {
      const scope = globalThis as unknown as { axe?: typeof axe }
      // biome-ignore lint/security/noGlobalEval: the check comes as a script for pages
      if (!scope.axe) globalThis.eval(source)
      // What is fine, or names a place in the page, isn't told anywhere.
      const options = { elementRef: false, resultTypes: ['violations' as const], selectors: false }
      const { violations } = await scope.axe!.run(selector, options)
      return violations.flatMap(({ id, impact, nodes }) =>
        nodes.map(({ html }) => `${impact} ${id}: ${html}`),
      )
    },
    [source, within] as const,
  )
}
