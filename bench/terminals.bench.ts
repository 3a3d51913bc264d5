/*
 * Checks that terminals stay responsive under heavy output and while their panes are resized. The
 * tests share one window and build on each other: the first splits the pane, the second works in
 * the left one and leaves the keyboard there, and the third types into it and drags the boundary
 * that the split made. Echo times are gathered inside the page by a key listener and a mutation
 * observer, then fetched by typeLetters.
 */
import { writeFileSync } from 'node:fs'
import { spawn } from '@lydell/node-pty'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { makeHome, writeProject } from '../e2e/support/project.ts'
import { within } from './figures.ts'

let application: Application
let folder: string
let page: Page
afterAll(() => application?.dispose())

const LINES = 500_000

/** How long a bare shell takes to print the same lines to nobody. */
function bareFlood(): Promise<number> {
  const start = performance.now()
  const shell = spawn('/bin/sh', ['-c', `seq 1 ${LINES}`], { cols: 80, rows: 24 })
  return new Promise(resolve => shell.onExit(() => resolve(performance.now() - start)))
}

/** What the pane with the keyboard shows, and how to wait for it, measured inside the page. */
async function watchKeyboardPane(): Promise<void> {
  // Looks up the pane through the focused element, so the pane has to be clicked or opened before
  // this is called.
  await page.evaluate(() => {
    const rows = document.activeElement!.closest('.xterm')!.querySelector('.xterm-rows')!
    const times: number[] = []
    let pressed: number | undefined
    // Listens in the capture phase, so the clock starts before the terminal handles the key.
    document.addEventListener('keydown', () => (pressed = performance.now()), true)
    new MutationObserver(() => {
      // Only the first change after a key counts. Clearing pressed keeps later changes, such as
      // those without a key, out of the list.
      if (pressed !== undefined) times.push(performance.now() - pressed)
      pressed = undefined
    }).observe(rows, { characterData: true, childList: true, subtree: true })
    Object.assign(window, { echoTimes: times, keyboardRows: rows })
  })
}

beforeAll(async () => {
  const home = makeHome()
  folder = `${home}/flood`
  writeProject(folder)
  application = startApplication({ home, project: folder })
  page = await application.window()
  await page.getByRole('region', { name: 'Tools' }).getByRole('button', { name: 'Terminal' }).click()
  await page.getByRole('tab', { name: /flood — / }).waitFor()
})

/** How long letters took to show, the fastest first. */
async function typeLetters(isDone: () => Promise<boolean>): Promise<number[]> {
  // Each call puts a fresh list on the window, so times from an earlier round of typing don't mix
  // with these.
  await watchKeyboardPane()
  while (!(await isDone())) {
    await page.keyboard.press('x')
    await page.waitForTimeout(150)
  }
  const times = await page.evaluate(() => (window as unknown as { echoTimes: number[] }).echoTimes)
  return times.toSorted((a, b) => a - b)
}

const middle = (times: number[]) => times[Math.floor(times.length / 2)]!

it(`shows a typed letter while ${LINES} lines run through the pane beside it`, async () => {
  const bare = await bareFlood()
  await page.getByRole('button', { name: /^Split .* right$/ }).click()
  await expect.poll(() => page.getByRole('tab', { name: /flood — / }).count()).toBe(2)
  let letters = 0
  // The counter is compared before it goes up, so the answer is no for 0 to 20 and 21 letters are
  // typed.
  const alone = await typeLetters(async () => letters++ > 20)
  await page.locator('.xterm').first().click()
  // The quotes inside the word keep the echoed command from looking like its result: the line
  // typed shows do"ne", and only the output reads done.
  await page.keyboard.type(`seq 1 ${LINES}; echo do"ne"\r`)
  const start = performance.now()
  // Moves the keyboard to the other pane, so that the letters are timed beside the flood and not
  // in it.
  await page.locator('.xterm').last().click()
  const times = await typeLetters(async () =>
    (await page.locator('.xterm-rows').first().innerText()).includes('done'),
  )
  const flood = performance.now() - start
  console.log(`${LINES} lines: ${flood.toFixed(0)} ms drawn, ${bare.toFixed(0)} ms read by nobody`)
  console.log(`a letter with nothing beside it: ${middle(alone).toFixed(1)} ms`)
  within('a letter beside the flood', middle(times), 100)
  // The times come sorted, fastest first, so the last is the slowest.
  within('the slowest letter', times.at(-1)!, 300)
})

it('answers Control+C after five seconds of output', async () => {
  await page.locator('.xterm').first().click()
  await page.keyboard.type('clear; PS1=ready; yes\r')
  await page.waitForTimeout(5000)
  const start = performance.now()
  await page.keyboard.press('Control+c')
  // The prompt was renamed to ready beforehand. The pattern wants it at the very end of the text,
  // so the command line that set it doesn't count.
  await page.waitForFunction(() => /ready\s*$/.test(document.querySelector('.xterm-rows')!.textContent!))
  within('the prompt after Control+C', performance.now() - start, 500)
})

it('tells a shell one size for a whole drag', async () => {
  // A shell that waits for a line takes several new sizes for one; a program hears of each.
  const loop = 'while [ ! -e dragged ]; do sleep 0.05; done'
  // Counts the size signals until the file appears. The backslash before the sum keeps it from
  // being worked out when the trap is set; without it the trap would always set n to 1, and any
  // number of signals would pass as one.
  await page.keyboard.type(`clear; sh -c 'n=0; trap "n=\\$((n+1))" WINCH; ${loop}; echo told $n'\r`)
  const boundary = (await page.locator('main [data-slot=resizable-handle]').first().boundingBox())!
  await page.mouse.move(boundary.x, boundary.y + 200)
  await page.mouse.down()
  // A hundred small steps over at least two seconds give plenty of chances to report a size in
  // between.
  for (let step = 0; step < 100; step++) {
    await page.mouse.move(boundary.x - step, boundary.y + 200)
    await page.waitForTimeout(20)
  }
  await page.mouse.up()
  // Leaves time for a late size to arrive before the loop is told to end.
  await page.waitForTimeout(500)
  // The loop looks for this file by its bare name, so the shell has to be running in the project
  // folder.
  writeFileSync(`${folder}/dragged`, '')
  // Wants a number after the word at the start of a line, which the typed command with its $n
  // doesn't offer.
  const told = async () => /^told (\d+)/m.exec(await page.locator('.xterm-rows').first().innerText())?.[1]
  await expect.poll(told, { timeout: 20_000 }).toBe('1')
})
