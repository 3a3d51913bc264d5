/*
 * Times what a person does with a table of 10,000 records: sorting, searching, switching between
 * views and scrolling them. One file with five views is written before the start, and a single
 * test walks through it, so each step begins in the state that the one before left. The helpers
 * measure inside the page, and each figure is stored with its limit. Only at the end are the
 * figures printed and checked.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { within } from './figures.ts'
import { tableOf } from './large-table.ts'

const home = mkdtempSync(path.join(tmpdir(), 'corvana-views-bench-'))
const project = path.join(home, 'atlas')
let application: Application | undefined
afterAll(() => application?.dispose())

const ROWS = 10_000

/** From a click on what carries this name to the picture in which the page looks as asked. */
function timeClick(page: Page, name: string, shown: string): Promise<number> {
  // The item must already be there, since the lookup in the page doesn't wait; callers therefore
  // wait for the menu entry first. The name has to equal the whole trimmed text, so a longer entry
  // that merely contains it isn't clicked.
  return page.evaluate(
    async ([name, shown]) => {
      const item = [...document.querySelectorAll<HTMLElement>('[role^=menuitem], [role=option]')].find(
        element => element.textContent?.trim() === name,
      )!
      const start = performance.now()
      item.click()
      while (!document.querySelector(shown)) await new Promise(requestAnimationFrame)
      // A frame callback runs before its frame is painted. Waiting for one more means that the
      // picture with the change has been through.
      await new Promise(requestAnimationFrame)
      return performance.now() - start
    },
    [name, shown] as const,
  )
}

/** The middle time from a press of a letter to the picture that shows it. */
async function timeLetters(page: Page, letters: string): Promise<number> {
  const times: number[] = []
  for (const letter of letters) {
    // Deliberately not awaited yet: the listener has to be in place before the key is pressed, and
    // the promise resolves only after it.
    const painted = page.evaluate(
      () =>
        new Promise<number>(resolve => {
          // The event's timeStamp and performance.now() share one clock, so the time before the
          // handler ran counts too. The timeout set within the frame callback fires after that
          // frame has been drawn.
          const follow = ({ timeStamp }: KeyboardEvent) =>
            requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)))
          // Once, so that each letter has its own listener and none is left over for the next.
          window.addEventListener('keydown', follow, { capture: true, once: true })
        }),
    )
    await page.keyboard.press(letter)
    times.push(await painted)
    await page.waitForTimeout(100)
  }
  // With an even count this is the upper of the two middle values: for the six letters of "record"
  // it is index 3, the fourth fastest.
  return times.sort((one, other) => one - other)[Math.floor(times.length / 2)]!
}

/** The middle time between two pictures while the first long list is scrolled by 300 pixels for each. */
function timeScrolling(page: Page): Promise<number> {
  return page.evaluate(async () => {
    // Found by its behaviour instead of its name, so the same code serves the board, the list and
    // the gallery: the first element in the active section that scrolls by itself and holds more
    // than 50,000 pixels.
    const area = [...document.querySelectorAll<HTMLElement>('main section:not([inert]) *')].find(
      element => element.scrollHeight > 50_000 && getComputedStyle(element).overflowY === 'auto',
    )!
    const times: number[] = []
    let last = performance.now()
    for (let frame = 0; frame < 60; frame++) {
      // Sixty steps of 300 make 18,000 pixels, far from the end of an area this long, so every
      // frame really has something to scroll.
      area.scrollTop += 300
      await new Promise(requestAnimationFrame)
      times.push(performance.now() - last)
      last = performance.now()
    }
    // Index 30 belongs to the sixty frames above.
    return times.sort((one, other) => one - other)[30]!
  })
}

it('ten thousand records are searched, narrowed, ordered and laid out without a wait', async () => {
  mkdirSync(project)
  // The views come after the spread and so replace any that tableOf might bring along.
  const document = {
    ...tableOf(ROWS),
    views: [
      { id: 'table', name: 'Table', type: 'table' },
      { id: 'board', name: 'Board', type: 'kanban', groupByFieldId: 'field-2' },
      { id: 'list', name: 'List', type: 'list' },
      { id: 'gallery', name: 'Gallery', type: 'gallery' },
      {
        id: 'some',
        name: 'Some',
        type: 'list',
        filters: [{ fieldId: 'field-1', id: 'filter', operator: 'less-than', value: '1' }],
      },
    ],
  }
  writeFileSync(path.join(project, 'Large.table'), JSON.stringify({ type: 'table', version: 1, document }))
  application = startApplication({ home, project })
  const page = await application.window()
  await page.getByRole('button', { name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'Large.table' }).click()
  await page.locator('[data-multi-table-cell]').first().waitFor()
  const figures: [name: string, ms: number, limitMs: number][] = []

  await page.getByRole('button', { name: 'Select the Field 1 column' }).hover()
  await page.getByRole('button', { name: 'Field 1 property menu' }).click()
  await page.getByRole('menuitem', { name: 'Sort' }).click()
  // Waits for the submenu, because timeClick would find nothing to click if it came too early.
  await page.getByRole('menuitem', { name: 'Descending' }).waitFor()
  figures.push(['Sort', await timeClick(page, 'Descending', '[aria-label="Sorted descending"]'), 500])

  await page.getByRole('button', { name: 'Search records' }).click()
  figures.push(['Show a letter of a search', await timeLetters(page, 'record'), 50])
  await page.keyboard.press('Escape')

  for (const [name, shown] of [
    ['Board', 'section[aria-label="Open"] article'],
    ['List', 'article'],
    ['Gallery', 'article .aspect-4\\/3'],
  ] as const) {
    await page.getByRole('button', { name: 'Switch view or add view' }).click()
    await page.getByRole('menuitem', { name }).waitFor()
    figures.push([`Show the ${name}`, await timeClick(page, name, shown), 500])
    // Lets the work of the switch die down, so that it isn't charged to the scrolling.
    await page.waitForTimeout(300)
    figures.push([`Scroll the ${name}, from picture to picture`, await timeScrolling(page), 34])
  }
  await page.getByRole('button', { name: 'Switch view or add view' }).click()
  await page.getByRole('menuitem', { name: 'Some' }).waitFor()
  figures.push(['Show a view with a condition', await timeClick(page, 'Some', 'article'), 500])
  // Slow ones don't keep the others from being told.
  console.log(figures)
  for (const figure of figures) within(...figure)
}, 300_000)
