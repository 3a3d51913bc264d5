/*
 * Serves a built page with the canvases and drives it in a browser, one new page per test. The
 * page does most of the timing and returns sums for the application and its baseline, which are
 * held to limits here; for the pen, real mouse input comes from this side while the page records
 * the longest wait. A small server plugin writes what the page posts to a temporary file. The
 * page's functions are called by name in strings, so those names must match the ones it puts on
 * its global object.
 */
import { createWriteStream, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import type { Plugin } from 'vite'
import { afterAll, beforeAll, test } from 'vitest'
import { type BuiltPage, serveBuiltPage } from '../e2e/support/built-page.ts'
import type { CanvasTimes, DocumentTimes, PanelTimes, StyleTimes } from './canvas-page/main.tsx'
import { compare, within } from './figures.ts'

let built: BuiltPage

/**
 * Sorts a copy, so the caller's list keeps its order. Three figures give the second; an even
 * number gives the upper of the two in the middle.
 */
const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!

/** Writes what the page posts to the disk, as the application does. */
const disk: Plugin = {
  configurePreviewServer({ middlewares }) {
    // One file per server: each post overwrites the content of the last.
    const file = path.join(mkdtempSync(path.join(tmpdir(), 'corvana-canvas-bench-')), 'canvas.json')
    middlewares.use('/save', async (request, response) => {
      // The data is flushed before the pipeline ends, and the response follows it, so the page's
      // request lasts as long as the write.
      await pipeline(request, createWriteStream(file, { flush: true }))
      response.end()
    })
  },
  name: 'disk',
}

beforeAll(async () => {
  const page = fileURLToPath(new URL('./canvas-page', import.meta.url))
  built = await serveBuiltPage(page, { plugins: [react(), disk] })
})
afterAll(() => built?.close())

test('a canvas of 5,000 shapes beside the bare kit', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  // The page's module sets its functions at its very end. Calling one before that would fail.
  await page.waitForFunction('globalThis.measureCanvas')
  const times = (await page.evaluate('measureCanvas(5000)')) as CanvasTimes
  compare('Open 5,000 shapes', { ...times.open, limit: 1.2 })
  compare('Pan 5,000 shapes', { ...times.pan, limit: 1.2 })
  compare('Zoom 5,000 shapes', { ...times.zoom, limit: 1.2 })
  compare('Write 5,000 shapes', { ...times.save, limit: 1.5 })
})

test('an agent draws on a canvas of 5,000 shapes, and the user beside it', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  await page.waitForFunction('globalThis.openForAgent')
  await page.evaluate('openForAgent(5000)')
  const times = (await page.evaluate('agentDraws(20, true)')) as { baseline: number; ours: number }
  compare('Add a shape to 5,000', { ...times, limit: 1.5 })
})

test('the pen on a canvas of 5,000 shapes, alone and beside an agent', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  await page.waitForFunction('globalThis.openForAgent')

  /** How long the pen waits for its line, at worst. The canvas is saved meanwhile, as it is every few seconds. */
  const longestWait = async (isDrawing: (strokes: number) => boolean, save = '') => {
    // The key that picks the pen has to reach the canvas, which needs the focus for it.
    await page.locator('.tl-container').focus()
    await page.keyboard.press('d')
    await page.evaluate('watchPen()')
    const saves: Promise<unknown>[] = []
    for (let strokes = 0; isDrawing(strokes); strokes++) {
      // Moves each stroke down by 7 and wraps round, between 100 and 599: stroke 72 gives 504, so
      // it starts again at 104.
      const y = 100 + ((strokes * 7) % 500)
      await page.mouse.move(200, y)
      await page.mouse.down()
      await page.mouse.move(500, y, { steps: 6 })
      await page.mouse.up()
      // Every fifth stroke starts a save without waiting for it, so the pen goes on during the
      // save. With 15 strokes that makes three, after strokes 5, 10 and 15.
      if (save && strokes % 5 === 4) saves.push(page.evaluate(save))
    }
    // Joined before the figure is read, so a failed save fails the test and a wait caused by the
    // last one can still count.
    await Promise.all(saves)
    return (await page.evaluate('longest.pen')) as number
  }
  const isShort = (strokes: number) => strokes < 15
  const waits = { alone: [] as number[], bare: [] as number[], beside: [] as number[] }
  // In turns: a busy spell of the machine then falls on all.
  for (let round = 0; round < 3; round++) {
    await page.evaluate('openForPen(5000)')
    waits.bare.push(await longestWait(isShort))
    // Opens a fresh canvas whose saves go to the browser's own storage. The strokes beside the
    // agent then continue on this same canvas.
    await page.evaluate('openForAgent(5000, true)')
    waits.alone.push(await longestWait(isShort, 'saveCanvas()'))
    let isAgentDrawing = true
    // Started without waiting, so that strokes and new shapes overlap. The flag falls when the
    // drawing ends or fails, which stops the strokes; awaiting it afterwards brings out an error.
    const drawn = page.evaluate('agentDraws(10, false)').finally(() => {
      isAgentDrawing = false
    })
    waits.beside.push(await longestWait(() => isAgentDrawing))
    await drawn
  }
  const baseline = median(waits.bare)
  compare('Wait for the pen', { baseline, limit: 1.5, ours: median(waits.alone) })
  compare('Wait for the pen beside an agent', { baseline, limit: 1.5, ours: median(waits.beside) })
  // Beside the agent a fixed limit applies as well, so a slow bare kit cannot excuse a long wait.
  within('Wait for the pen beside an agent', median(waits.beside), 100)
})

test('30 documents of 50 paragraphs beside as many boxes', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  await page.waitForFunction('globalThis.measureDocuments')
  const { open, pan } = (await page.evaluate('measureDocuments(30)')) as DocumentTimes
  // Judged by the difference, not the ratio: 900 ms against 500 ms for the boxes counts as 400,
  // within the 500 allowed.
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

test('the map and the layers of 5,000 shapes', async () => {
  const page = await built.browser.newPage()
  await page.goto(built.address)
  await page.waitForFunction('globalThis.measurePanels')
  const times = (await page.evaluate('measurePanels(5000)')) as PanelTimes
  compare('Pan with the map open', { ...times.map, limit: 1.3 })
  compare('Drag a shape with Layers open', { ...times.drag, limit: 1.5 })
  // A single worst time and not a sum; the bare kit has no counterpart here, so it is held to a
  // fixed limit.
  within('Open Layers', times.openLayers, 300)
})
