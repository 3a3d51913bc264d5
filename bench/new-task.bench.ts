/*
 * Types into the search box of the running application, in a project made crowded beforehand, and
 * measures how long the file suggestions take after the last key. The page notes each input and
 * does the waiting itself, by its own clock.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { crowdedProject } from './crowded-project.ts'
import { within } from './figures.ts'

let application: Application
afterAll(() => application?.dispose())

it('suggests files and Tasks a moment after the last key', async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-crowded-'))
  application = startApplication({ home, project: crowdedProject(home) })
  const page = await application.window()
  await page.getByRole('combobox', { name: 'Search or enter address' }).focus()
  await page.evaluate(() => {
    // Every input leaves a mark of the same name, and the last one is read below, so neither
    // earlier letters nor the clearing Backspace count.
    document.addEventListener('input', () => performance.mark('last key'))
  })
  const suggest = async (query: string) => {
    for (const letter of query) await page.keyboard.type(letter)
    return page.evaluate(async () => {
      const isThere = () => document.querySelector('[role=option][aria-label^="Open file"]')
      while (!isThere()) await new Promise(requestAnimationFrame)
      return performance.now() - performance.getEntriesByName('last key').at(-1)!.startTime
    })
  }
  // The first search also lists the files.
  console.log(`first search: ${(await suggest('report')).toFixed(0)} ms`)
  const times = []
  for (const number of [1, 2, 3, 4, 5]) {
    for (const key of ['Control+a', 'Backspace']) await page.keyboard.press(key)
    times.push(await suggest(`report 77${number}`))
  }
  // The median of the five searches; the first search is only logged.
  within('suggestions after the last of ten keys', times.sort((a, b) => a - b)[2]!, 200)
})
