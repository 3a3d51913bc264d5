import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import type { TabKind, WorkspaceRecord } from '../src/shared/workspace-record.ts'
import { within } from './figures.ts'

let application: Application
afterAll(() => application?.dispose())

/** 500 Tasks, as a long-lived project has them: 50 terminals, 100 canvases, chats and notes, some in groups. */
function crowdedRecord(): WorkspaceRecord {
  const kindOf = (index: number): TabKind => {
    if (index % 10 === 0) return 'terminal'
    return index % 5 === 1 ? 'canvas' : index % 2 === 0 ? 'agent' : 'document'
  }
  const tabs = Array.from({ length: 500 }, (_, index) => {
    const kind = kindOf(index)
    return { id: `${kind}-${1_760_000_000_000 + index}-${index}`, kind, title: `Task ${index}` }
  })
  const groups = Array.from({ length: 20 }, (_, index) => ({
    id: `group-${index}`,
    tabIds: tabs.slice(index * 5, index * 5 + 5).map(tab => tab.id),
    title: `Group ${index}`,
  }))
  return { activeTabId: tabs[499]!.id, groups, layout: {}, schemaVersion: 1, tabs }
}

it('opens a project of 500 Tasks and moves among them', async () => {
  application = startApplication()
  const folder = path.join(application.home, 'crowded')
  mkdirSync(folder)
  await application.main(({ dialog }, chosen) => {
    dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
  }, folder)
  const first = await application.window()
  await first.getByRole('button', { name: 'Open project' }).click()
  await first.getByRole('region', { name: 'New task' }).waitFor()
  await application.quit()
  writeFileSync(path.join(folder, '.corvana/workspace.json'), JSON.stringify(crowdedRecord()))

  application = startApplication({ home: application.home })
  const page = await application.window()
  await page.getByRole('treeitem', { name: 'Task 499' }).waitFor()
  // Measured inside the page: the window shows when its document starts.
  within('usable after the window shows', await page.evaluate(() => performance.now()), 3000)
  expect(await page.getByRole('treeitem').count()).toBe(420)

  const visit = (title: string) =>
    page.evaluate(async name => {
      const start = performance.now()
      document.querySelector<HTMLElement>(`[role=treeitem][title="${name}"]`)!.click()
      const isShown = () => document.querySelector('section:not([inert]) header')?.textContent?.includes(name)
      while (!isShown()) await new Promise(requestAnimationFrame)
      return performance.now() - start
    }, title)
  for (const title of ['Task 498', 'Task 497', 'Task 496']) await visit(title)
  const returns = []
  for (let round = 0; round < 10; round += 1) {
    for (const title of ['Task 498', 'Task 497', 'Task 496']) returns.push(await visit(title))
  }
  returns.sort((a, b) => a - b)
  within('return to a visited Task', returns[15]!, 100)
})
