/*
 * Serves the mind map page in a browser, lets it do the measuring, and checks the figures it sends
 * back. Only the type is imported from the page, since its module needs a document as soon as it
 * loads.
 */
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { afterAll, beforeAll, test } from 'vitest'
import { type BuiltPage, serveBuiltPage } from '../e2e/support/built-page.ts'
import { compare } from './figures.ts'
import type { MindMapTimes } from './mind-map-page/main.tsx'

let built: BuiltPage

beforeAll(async () => {
  const page = fileURLToPath(new URL('./mind-map-page', import.meta.url))
  built = await serveBuiltPage(page, { plugins: [react()] })
})
afterAll(() => built?.close())

test('a map of 500 topics beside the bare kit, and ten of them beside ten pictures', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  // The global appears once the page's module has run; calling it sooner would fail.
  await page.waitForFunction('globalThis.measureMindMaps')
  const times = (await page.evaluate('measureMindMaps(500)')) as MindMapTimes
  compare('Add a topic to 500', { ...times.add, limit: 1.5 })
  compare('Fold and unfold a branch of 500', { ...times.fold, limit: 1.5 })
  compare('Remove a topic from 500', { ...times.remove, limit: 1.5 })
  compare('Pan ten maps of 500', { ...times.pan, limit: 1.3 })
})
