import type { Page } from 'playwright-core'
import type { Application } from './application.ts'

/** A page that has the focus writes to the browser's clipboard by itself; else the application does it. */
export async function copiedText(application: Application, page: Page): Promise<string> {
  const byApplication = await application.main(({ clipboard }) => clipboard.readText())
  return byApplication || page.evaluate(() => navigator.clipboard.readText())
}
