import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Browser, chromium } from 'playwright-core'
import { build, type PreviewServer, preview } from 'vite'
import { afterAll, beforeAll, test } from 'vitest'
import { findBrowser } from '../src/desktop-host/devtools-pipe.ts'
import type { DocumentTimes } from './document-page/main.ts'
import { compare, within } from './figures.ts'

let outDir: string
let server: PreviewServer
let browser: Browser

beforeAll(async () => {
  outDir = mkdtempSync(path.join(tmpdir(), 'corvana-document-bench-'))
  const root = fileURLToPath(new URL('./document-page', import.meta.url))
  await build({
    root,
    configFile: false,
    logLevel: 'error',
    build: { emptyOutDir: true, outDir, target: 'es2023' },
  })
  server = await preview({
    root,
    configFile: false,
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0 },
  })
  browser = await chromium.launch({
    executablePath: findBrowser(),
    args: ['--no-sandbox'],
    env: { PATH: process.env.PATH ?? '', HOME: outDir },
  })
})

afterAll(async () => {
  await browser?.close()
  await server?.close()
  rmSync(outDir, { recursive: true, force: true, maxRetries: 5 })
})

test('a document of 5,000 blocks', async () => {
  const page = await browser.newPage()
  await page.goto(server.resolvedUrls!.local[0]!)
  await page.waitForFunction('globalThis.measureDocument')
  const times = (await page.evaluate('measureDocument(5000)')) as DocumentTimes
  within('Write 5,000 blocks', times.write, 500)
  compare('Read 5,000 blocks', { ours: times.read, baseline: times.kit, limit: 1.5 })
})
