import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { within } from './figures.ts'

let application: Application
afterAll(() => application?.dispose())

const FOLDERS = 200
const FILES_A_FOLDER = 100
const TASKS = 500

function crowdedProject(home: string): string {
  const folder = path.join(home, 'crowded')
  for (let parent = 0; parent < FOLDERS; parent += 1) {
    mkdirSync(path.join(folder, `part ${parent}`), { recursive: true })
    for (let index = 0; index < FILES_A_FOLDER; index += 1) {
      writeFileSync(path.join(folder, `part ${parent}`, `report ${parent * FILES_A_FOLDER + index}.txt`), '')
    }
  }
  const tabs = Array.from({ length: TASKS }, (_, index) => ({
    id: `document-${1_760_000_000_000 + index}-${index}`,
    kind: 'document',
    title: `Report ${index}`,
  }))
  mkdirSync(path.join(folder, '.corvana'))
  const record = { activeTabId: null, layout: {}, schemaVersion: 1, tabs }
  writeFileSync(path.join(folder, '.corvana/workspace.json'), JSON.stringify(record))
  return folder
}

it('suggests files and Tasks a moment after the last key', async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'corvana-crowded-'))
  application = startApplication({ home, project: crowdedProject(home) })
  const page = await application.window()
  await page.getByRole('combobox', { name: 'Search or enter address' }).focus()
  await page.evaluate(() => {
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
  within('suggestions after the last of ten keys', times.sort((a, b) => a - b)[2]!, 200)
})
