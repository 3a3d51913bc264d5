/*
 * Builds a page with Vite into a temporary folder, serves it from there on a free local port and
 * starts a browser beside it. That folder is the browser's home as well, so `close()` ends the
 * browser and the server before it removes the folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { build, type InlineConfig, preview } from 'vite'
import { findBrowser } from '../../src/desktop-host/find-browser.ts'

export interface BuiltPage {
  address: string
  browser: Browser
  close(): Promise<void>
}

/** The installed browser, apart from any application's. */
export const launchBrowser = (home: string, args: readonly string[] = []): Promise<Browser> =>
  chromium.launch({
    executablePath: findBrowser(),
    args: process.getuid?.() === 0 ? ['--no-sandbox', ...args] : [...args],
    env: { PATH: process.env.PATH ?? '', HOME: home },
  })

/** Builds and serves one page by itself, beside the installed browser: for parts that need no application around them. */
export async function serveBuiltPage(root: string, config: InlineConfig = {}): Promise<BuiltPage> {
  const outDir = mkdtempSync(path.join(tmpdir(), 'corvana-page-'))
  // What the caller passes wins over `root`, `configFile` and `logLevel`. Its `build` is replaced
  // whole, not merged, so the output lands in the folder that `close()` removes.
  const options: InlineConfig = {
    root,
    configFile: false,
    logLevel: 'error',
    ...config,
    build: { emptyOutDir: true, target: 'es2023', outDir },
  }
  await build(options)
  const server = await preview({ ...options, preview: { host: '127.0.0.1', port: 0 } })
  const browser = await launchBrowser(outDir)
  return {
    address: server.resolvedUrls!.local[0]!,
    browser,
    async close() {
      await browser.close()
      await server.close()
      rmSync(outDir, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
