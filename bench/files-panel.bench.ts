/*
 * Measures the file tree and the file search in a project with 20,000 files in one folder. The
 * test begins with a first search and several later ones, then opens the tree and jumps to its
 * end, and finally repeats the searches while a scripted agent streams text in a task left behind.
 * Times are read from the page's own clock, with a look at the DOM on each frame until the awaited
 * element is there.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { within } from './figures.ts'

let application: Application
afterAll(() => application?.dispose())

const FILES = 20_000
/** So long the field waits for another key before it searches. */
const KEY_PAUSE_MS = 80

/** All in one folder, which is the most that a tree can have to show at once. */
function crowdedProject(home: string): string {
  const folder = path.join(home, 'crowded')
  mkdirSync(folder)
  for (let index = 0; index < FILES; index++) writeFileSync(path.join(folder, `report ${index}.txt`), '')
  return folder
}

/** An agent that writes without a pause, for as long as the measurement takes. */
function streamingAgent(home: string): string {
  const file = path.join(home, 'agent.json')
  const text = 'The **quick** brown fox jumps over the lazy dog. '.repeat(8)
  const steps = [{ repeat: 200, steps: [{ chunk: 6, everyMs: 10, text }] }]
  writeFileSync(file, JSON.stringify({ scenarios: [{ name: 'default', steps }] }))
  return file
}

/** Milliseconds from a click until an element is there. */
const clickUntil = (page: Page, button: string, element: string) =>
  page.evaluate(
    async ([name, selector]) => {
      // Leaves out panels marked inert, so that a button with the same text in a panel out of use
      // is not the one that gets clicked.
      const buttons = [
        ...document.querySelectorAll<HTMLElement>('[data-sidebar-section-panel]:not([inert]) button'),
      ]
      const start = performance.now()
      buttons.find(one => one.textContent.trim() === name)!.click()
      // Looks once per frame, so the result is rounded up to the next one, about 17 ms at 60
      // frames a second. The loop has no end of its own: if the element never comes, the test's
      // timeout ends it.
      while (!document.querySelector(selector)) await new Promise(requestAnimationFrame)
      return performance.now() - start
    },
    [button, element] as const,
  )

async function search(page: Page, query: string): Promise<number> {
  const field = page.getByRole('combobox', { name: 'Search or enter address' })
  await field.fill('')
  await field.focus()
  await page.evaluate(() => {
    document.addEventListener('input', () => performance.mark('last key'))
  })
  // Inserts the whole query as one input, so the clock starts with the complete text and not with
  // its first letter.
  await page.keyboard.insertText(query)
  return page.evaluate(async name => {
    const isFound = () =>
      document.querySelector(`[role=option][aria-label^="Open file"][aria-label*="${name}"]`)
    while (!isFound()) await new Promise(requestAnimationFrame)
    // Emptying the field can leave marks as well, once a listener from an earlier search is there.
    // The newest mark is the one that belongs to the query.
    return performance.now() - performance.getEntriesByName('last key').at(-1)!.startTime
  }, query)
}

it('shows a folder of 20,000 files, and finds one of them', async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-crowded-'))
  const env = { CORVANA_SCRIPTED_AGENT: streamingAgent(home) }
  application = startApplication({ env, home, project: crowdedProject(home) })
  const page = await application.window()
  await page.getByRole('button', { exact: true, name: 'Files' }).waitFor()
  within('first search', await search(page, 'report 19999'), 2000)
  const medianSearch = async (numbers: number[]) => {
    const times = []
    // Takes off the fixed wait of the field, so that the limit applies to the search alone: 150 ms
    // measured counts as 70.
    for (const number of numbers) times.push((await search(page, `report ${number}`)) - KEY_PAUSE_MS)
    return times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!
  }
  // Each of these numbers fits exactly one of the 20,000 names, and they all differ, so a result
  // left from the search before cannot end the next wait.
  within('later search', await medianSearch([17_001, 17_002, 17_003, 17_004, 17_005]), 100)

  // The title has to end with the space and the 0, which keeps report 10.txt and report 20.txt
  // from matching.
  const firstRow = '[data-sidebar-section-panel=files]:not([inert]) [role=treeitem][title$="report 0.txt"]'
  within('the tree shows', await clickUntil(page, 'Files', firstRow), 1000)
  console.log(`rows drawn: ${await page.getByRole('treeitem').count()}`)
  await page.getByRole('treeitem').first().focus()
  await page.keyboard.press('End')
  // The file with the highest number is expected at the end, as when numbers sort by value; sorted
  // by characters, report 9999.txt would come after it.
  await page.getByRole('treeitem', { name: 'report 19999.txt' }).waitFor()

  await page.getByRole('button', { exact: true, name: 'Tasks' }).click()
  await page.getByRole('textbox', { name: /Agent/ }).fill('Write')
  await page.keyboard.press('Enter')
  // The first streamed word shows that the agent is at work before a new task is opened and the
  // searches are timed beside it.
  await page.getByText('quick').first().waitFor()
  await page.getByRole('button', { exact: true, name: 'New task' }).click()
  within('search beside a streaming agent', await medianSearch([18_001, 18_002, 18_003, 18_004, 18_005]), 100)
})
