import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { afterAll, beforeAll, test } from 'vitest'
import { type BuiltPage, serveBuiltPage } from '../e2e/support/built-page.ts'
import type { CanvasTimes, DocumentTimes, StyleTimes } from './canvas-page/main.tsx'
import { compare, within } from './figures.ts'

let built: BuiltPage

beforeAll(async () => {
  const page = fileURLToPath(new URL('./canvas-page', import.meta.url))
  built = await serveBuiltPage(page, { plugins: [react()] })
})
afterAll(() => built?.close())

test('a canvas of 5,000 shapes beside the bare kit', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  await page.waitForFunction('globalThis.measureCanvas')
  const times = (await page.evaluate('measureCanvas(5000)')) as CanvasTimes
  compare('Open 5,000 shapes', { ...times.open, limit: 1.2 })
  compare('Pan 5,000 shapes', { ...times.pan, limit: 1.2 })
  compare('Zoom 5,000 shapes', { ...times.zoom, limit: 1.2 })
  compare('Write 5,000 shapes', { ...times.save, limit: 1.5 })
})

test('30 documents of 50 paragraphs beside as many boxes', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  await page.waitForFunction('globalThis.measureDocuments')
  const { open, pan } = (await page.evaluate('measureDocuments(30)')) as DocumentTimes
  within('Open 30 documents, beyond 30 boxes', open.ours - open.baseline, 500)
  compare('Pan 30 documents', { ...pan, limit: 1.3 })
})

test('gradients beside plain fills, and a colour that is mixed beside the kit’s own change', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  await page.waitForFunction('globalThis.measureStyles')
  const times = (await page.evaluate('measureStyles()')) as StyleTimes
  compare('Pan 500 gradients', { ...times.pan, limit: 1.5 })
  compare('Mix a colour among 5,000 shapes', { ...times.drag, limit: 1.2 })
})
