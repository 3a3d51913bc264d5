/*
 * Serves the measuring page, opens it in a browser and holds the times that it returns against
 * limits. The page does its own timing; the test waits until the functions are on the global
 * object and then calls them by name, first for 5,000 blocks and then for a table of 300 by 300
 * cells.
 */
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, test } from 'vitest'
import { type BuiltPage, serveBuiltPage } from '../e2e/support/built-page.ts'
import type { DocumentTimes, measureTable } from './document-page/main.ts'
import { compare, within } from './figures.ts'

let built: BuiltPage

beforeAll(async () => {
  built = await serveBuiltPage(fileURLToPath(new URL('./document-page', import.meta.url)))
})
afterAll(() => built?.close())

test('a document of 5,000 blocks', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  await page.waitForFunction('globalThis.measureDocument')
  const times = (await page.evaluate('measureDocument(5000)')) as DocumentTimes
  within('Write 5,000 blocks', times.write, 500)
  // Half of a full write is the most that one edit may cost: beside a write of 400 ms, a save has
  // to stay within 200 ms.
  compare('Save an edit in 5,000 blocks', { ours: times.save, baseline: times.write, limit: 0.5 })
  compare('Read 5,000 blocks', { ours: times.read, baseline: times.kit, limit: 1.5 })
  const table = (await page.evaluate('measureTable(300)')) as ReturnType<typeof measureTable>
  compare('Save an edit in 90,000 cells', { ours: table.save, baseline: table.write, limit: 0.5 })
})
