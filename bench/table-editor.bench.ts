/*
 * Checks that typing in a table of 10,000 records feels like typing in one of 100. Both files are
 * written before the application starts; then each table in turn is opened, clicked into and given
 * arrows, letters and commits through timeKeys. The large table has to stay within fixed limits,
 * and its key times are also compared with those of the small one.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { compare, within } from './figures.ts'
import { timeKeys } from './key-times.ts'
import { tableOf } from './large-table.ts'

const home = mkdtempSync(path.join(tmpdir(), 'corvana-table-bench-'))
const project = path.join(home, 'atlas')
let application: Application | undefined
afterAll(() => application?.dispose())

async function open(page: Page, name: string): Promise<number> {
  const row = page.getByRole('treeitem', { name })
  await row.waitFor()
  // Click and wait both run inside the page, so the round trips between test and page aren't part
  // of the figure.
  return page.evaluate(async name => {
    const row = [...document.querySelectorAll<HTMLElement>('[role=treeitem]')].find(item =>
      item.textContent?.includes(name),
    )!
    const start = performance.now()
    row.click()
    const shown = 'main section:not([inert]) [role=grid]'
    const title = name.replace('.table', '')
    // The label has to match as well as a cell being there: while Large opens, the grid of Small
    // may still be on show and would end the wait at once.
    const isShown = () =>
      document.querySelector(shown)?.matches(`[aria-label="${title}"]:has([data-multi-table-cell])`)
    while (!isShown()) await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, name)
}

const DOWN = Array.from({ length: 21 }, () => 'ArrowDown')
const LETTERS = [...'abcdefghijklmnopqrstu']
/**
 * Fifteen pairs of a letter and Enter, thirty keys in all.
 */
const COMMITS = Array.from({ length: 15 }, () => ['x', 'Enter']).flat()

it('a large table is typed in as fast as a small one', async () => {
  mkdirSync(project)
  for (const [name, rows] of [
    ['Small', 100],
    ['Large', 10_000],
  ] as const) {
    const content = JSON.stringify({ type: 'table', version: 1, document: tableOf(rows) }, null, 2)
    writeFileSync(path.join(project, `${name}.table`), content)
  }
  application = startApplication({ home, project })
  const page = await application.window()
  await page.getByRole('button', { name: 'Files', exact: true }).click()
  // Whatever the page loads in advance would count for the first table.
  await page.waitForTimeout(5000)
  const figures: Record<string, { arrow: number; commit: number; letter: number; open: number }> = {}
  for (const name of ['Small', 'Large']) {
    const opened = await open(page, `${name}.table`)
    await page.locator('main section:not([inert]) [data-multi-table-cell]').first().click()
    const arrow = await timeKeys(page, DOWN)
    const letter = await timeKeys(page, LETTERS)
    // Leaves the entry that the letters went into, so that the commits don't begin in the middle
    // of it.
    await page.keyboard.press('Escape')
    const commit = await timeKeys(page, COMMITS)
    figures[name] = { arrow, commit, letter, open: opened }
  }
  console.log(figures)
  const { Large: large, Small: small } = figures
  within('Open 10,000 records', large!.open, 1000)
  // Each kind of key is held to two limits: 50 ms outright, and 1.5 against the same key in the
  // small table.
  for (const what of ['arrow', 'letter', 'commit'] as const) {
    within(`Show an ${what} in 10,000 records`, large![what], 50)
    compare(`An ${what} beside 100 records`, { baseline: small![what], limit: 1.5, ours: large![what] })
  }
  // Fast figures count for nothing if the application reported an error on the way.
  expect(application.output).not.toContain('Error')
}, 300_000)
