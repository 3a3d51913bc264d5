/*
 * Measures a project crowded with 500 Tasks: how soon it can be used, beside one of 30, and how
 * fast a visited Task comes back. `open` first lets the application make a project, quits it,
 * replaces the stored workspace record and starts again on the same home. All times within the
 * page are taken there, by looking at the header once a frame.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import type { TabKind, WorkspaceRecord } from '../src/shared/workspace-record.ts'
import { compare, within } from './figures.ts'

let application: Application
// `open` replaces the application as it goes, so this disposes the last one, or nothing if none
// was started.
afterAll(() => application?.dispose())

/** A long-lived project has hundreds of Tasks: chats and notes, every tenth a terminal, every fifth a canvas. */
function recordOf(count: number): WorkspaceRecord {
  const kindOf = (index: number): TabKind => {
    // The first match wins: 20 is a terminal though it is even, 21 a canvas, 22 an agent and 23 a
    // document.
    if (index % 10 === 0) return 'terminal'
    return index % 5 === 1 ? 'canvas' : index % 2 === 0 ? 'agent' : 'document'
  }
  const tabs = Array.from({ length: count }, (_, index) => {
    const kind = kindOf(index)
    return { id: `${kind}-${1_760_000_000_000 + index}-${index}`, kind, title: `Task ${index}` }
  })
  const groups = Array.from({ length: Math.floor(count / 25) }, (_, index) => ({
    id: `group-${index}`,
    tabIds: tabs.slice(index * 5, index * 5 + 5).map(tab => tab.id),
    title: `Group ${index}`,
  }))
  // The last Task is the active one. Both 29 and 499 come out as documents, so the two sizes start
  // on equal work.
  return { activeTabId: tabs.at(-1)!.id, groups, layout: {}, schemaVersion: 1, tabs }
}

/** Starts on a project with this many Tasks, and tells how long after its window shows it can be used. */
async function open(count: number): Promise<{ page: Page; usableAfter: number }> {
  await application?.dispose()
  application = startApplication()
  const folder = path.join(application.home, 'crowded')
  mkdirSync(folder)
  // The system's folder dialog is no part of the page and can't be pressed from there, so it is
  // replaced by its answer.
  await application.main(({ dialog }, chosen) => {
    dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
  }, folder)
  const first = await application.window()
  await first.getByRole('button', { name: 'Open project' }).click()
  await first.getByRole('region', { name: 'New task' }).waitFor()
  await application.quit()
  // Written only after the application has quit, so the next start reads this record.
  writeFileSync(path.join(folder, '.corvana/workspace.json'), JSON.stringify(recordOf(count)))

  application = startApplication({ home: application.home })
  const page = await application.window()
  // Measured inside the page: the window shows when its document starts.
  const usableAfter = await page.evaluate(
    async title => {
      const isShown = () =>
        document.querySelector('section:not([inert]) header')?.textContent?.includes(title)
      // `performance.now()` counts from the start of the document, so its value after this loop is
      // already the duration.
      while (!isShown()) await new Promise(requestAnimationFrame)
      return performance.now()
    },
    `Task ${count - 1}`,
  )
  return { page, usableAfter }
}

const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!

it('opens a project of 500 Tasks and moves among them', async () => {
  // The same kind of Task is shown in both.
  const small = await open(30)
  const { page, usableAfter } = await open(500)
  // The 500 Tasks make 20 groups of five. That leaves 400 Tasks on their own, and with the 20
  // groups 420 rows.
  expect(await page.getByRole('treeitem').count()).toBe(420)
  // Only what was shown is there: 50 terminals would start 50 shells.
  expect(await page.locator('section > header').count()).toBe(1)

  const visit = (title: string) =>
    page.evaluate(async name => {
      const start = performance.now()
      document.querySelector<HTMLElement>(`[role=treeitem][title="${name}"]`)!.click()
      const isShown = () => document.querySelector('section:not([inert]) header')?.textContent?.includes(name)
      while (!isShown()) await new Promise(requestAnimationFrame)
      return performance.now() - start
    }, title)
  const titles = Array.from({ length: 20 }, (_, index) => `Task ${499 - index}`)
  // First visits go untimed, so `returns` holds nothing but returns. It goes from 499 down to 480
  // twice, and no Task follows itself.
  for (const title of titles) await visit(title)
  const returns = []
  for (const title of [...titles, ...titles]) returns.push(await visit(title))
  const frames = await page.evaluate(async () => {
    const times = []
    for (let count = 0; count < 40; count += 1) {
      const start = performance.now()
      // A new value each time gives every frame a change of style to work through.
      document.body.style.outlineOffset = `${count}px`
      await new Promise(requestAnimationFrame)
      times.push(performance.now() - start)
    }
    return times
  })

  compare('usable, beside a project of 30 Tasks', {
    ours: usableAfter,
    baseline: small.usableAfter,
    limit: 2,
  })
  console.log(`the next frame of the same page: ${median(frames).toFixed(1)} ms`)
  within('return to a visited Task', median(returns), 100)
  within('usable after the window shows', usableAfter, 3000)
})
