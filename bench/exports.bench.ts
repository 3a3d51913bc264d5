/*
 * Exports documents through the application's menus and measures the time until the file exists,
 * along with the longest stall of the main process meanwhile. The Word export is held against the
 * docx library writing the same text alone. One application and one page serve the tests, which
 * depend on their order: the PDF test exports the document that the Word test has opened. Another
 * test times typing in a table inside a document.
 */
import { mkdtempSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { Document, Packer, Paragraph, TextRun } from 'docx'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { serializeMultiTableDocument } from '../src/shared/multi-table/index.ts'
import { compare, medianTime, within } from './figures.ts'
import { timeKeys } from './key-times.ts'
import { tableOf } from './large-table.ts'

const home = mkdtempSync(path.join(tmpdir(), 'corvana-exports-bench-'))
const project = path.join(home, 'atlas')
let application: Application
let page: Page
afterAll(() => application?.dispose())

const PARAGRAPHS = 5000
/**
 * Three parts, of which the middle one is bold. Joined with `**` they are Markdown, as in "what
 * was **decided**, by whom", and as text runs the part with index 1 gets `bold`, so both writers
 * receive the same words and marks.
 */
const sentence = (index: number) => [`Paragraph ${index} says what was `, 'decided', ', by whom and why.']
/** The same text, written by the kit alone. */
const writeWithKit = () => {
  const children = Array.from(
    { length: PARAGRAPHS },
    (_, index) =>
      new Paragraph({
        children: sentence(index).map((text, part) => new TextRun({ bold: part === 1, text })),
        spacing: { after: 200, line: 360 },
      }),
  )
  return Packer.toArrayBuffer(new Document({ sections: [{ children }] }))
}
/** As much as can be exported. */
const LARGEST_TABLE = 9_900_000

beforeAll(async () => {
  const text = Array.from({ length: PARAGRAPHS }, (_, index) => sentence(index).join('**'))
  // The average length of a record in compact JSON, with the fixed parts of the table spread over
  // all 1000. If they take 250,000 characters, one counts as 250, and the large table gets
  // 9,900,000 / 250 = 39,600. The file itself is written with indentation and is longer than this
  // measure.
  const lengthOfRow = JSON.stringify(tableOf(1000)).length / 1000
  const large = { ...tableOf(Math.floor(LARGEST_TABLE / lengthOfRow)), title: 'Large' }
  const inside = `\`\`\`multitable\n${serializeMultiTableDocument(tableOf(1000))}\`\`\``
  application = startApplication({
    content: {
      files: {
        'Book.md': `# Book\n\n${text.join('\n\n')}\n`,
        'Data.md': `# Data\n\nAbove.\n\n${inside}\n\nBelow.\n`,
        'Large.table': JSON.stringify({ type: 'table', version: 1, document: large }, null, 2),
      },
    },
    home,
    project,
  })
  page = await application.window()
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
})

interface Watched {
  pause: { last: number; longest: number; timer: NodeJS.Timeout }
}

/** Exports what is open. `pause` is the longest time for which a call of the page would have waited. */
async function exportAs(format: string, name: string): Promise<{ pause: number; time: number }> {
  const file = path.join(project, name)
  // Runs in the main process, where the replaced dialog answers at once with the path of this
  // export. The replacement stays in place until the next export sets its own path.
  await application.main(({ dialog }, filePath) => {
    dialog.showSaveDialog = async () => ({ canceled: false, filePath })
    const pause = { last: performance.now(), longest: 0 } as Watched['pause']
    // Ticks every 5 ms as long as the main process is free, so a longer gap shows how long it was
    // blocked. Ticks at 100, 105 and 405 ms make `longest` 300. The ordinary gap of the interval
    // is part of the figure, too.
    pause.timer = setInterval(() => {
      const now = performance.now()
      pause.longest = Math.max(pause.longest, now - pause.last)
      pause.last = now
    }, 5)
    // Kept on the global object because the later call into the main process shares no variables
    // with this one.
    Object.assign(globalThis, { pause })
  }, file)
  await page.locator('section:not([inert])').getByRole('button', { name: 'Task actions' }).first().click()
  await page.getByRole('menuitem', { name: 'Export' }).click()
  // To find the entry in such a long page takes the test longer than the application needs to export it.
  await page.evaluate(() =>
    document.addEventListener('click', () => Object.assign(window, { clickedAt: Date.now() }), {
      capture: true,
      once: true,
    }),
  )
  await page.getByRole('menuitem', { name: format }).click()
  // The file's first appearance counts as the end. Looking every 10 ms can add about that much to
  // the time. The name must be new in the project, since a file left from before would end the
  // wait at once.
  while (!statSync(file, { throwIfNoEntry: false })) await new Promise(resolve => setTimeout(resolve, 10))
  // Wall-clock time on both ends: the click is recorded in the page and the end in the test, and
  // `performance.now()` counts from a different origin in each process.
  const end = Date.now()
  const time = end - (await page.evaluate(() => (window as unknown as { clickedAt: number }).clickedAt))
  const pause = await application.main(() => {
    const { pause } = globalThis as unknown as Watched
    // Stops this export's timer; the next export starts a new one with `longest` back at 0.
    clearInterval(pause.timer)
    return pause.longest
  })
  return { pause, time }
}

test('5,000 blocks leave as a Word file', async () => {
  await page.getByRole('treeitem', { name: 'Book.md' }).click()
  await page.locator('.bn-editor:visible').getByText('Paragraph 4 says').waitFor()
  await page.waitForTimeout(2000)
  // Once, as in the application: its thread is new, too.
  const baseline = await medianTime(1, writeWithKit)
  const word = await exportAs('Word', 'Book.docx')
  compare('5,000 blocks as a Word file, beside the kit alone', { baseline, limit: 1.5, ours: word.time })
  within('The longest pause meanwhile', word.pause, 300)
})

test('and as a PDF', async () => {
  const pdf = await exportAs('PDF', 'Book.pdf')
  within('5,000 blocks as a PDF', pdf.time, 5000)
})

test('a table of 1,000 records in a document is edited', async () => {
  await page.getByRole('treeitem', { name: 'Data.md' }).click()
  const cell = page.locator('.bn-editor:visible [data-multi-table-cell]').first()
  await cell.click()
  await page.waitForTimeout(1000)
  // Eleven pairs of x and Enter, flattened into a list of 22 keys.
  const time = await timeKeys(page, Array.from({ length: 11 }, () => ['x', 'Enter']).flat())
  within('An edit in 1,000 records inside a document', time, 150)
})

test('the largest table leaves as a spreadsheet', async () => {
  await page.getByRole('treeitem', { name: 'Large.table' }).click()
  await page.locator('section:not([inert]) [data-multi-table-cell]').first().waitFor()
  const { pause, time } = await exportAs('Spreadsheet', 'Large.xlsx')
  // The total time is only printed here; the limit applies to the pause.
  console.log(`The spreadsheet took ${time.toFixed(0)} ms.`)
  within('The longest pause meanwhile', pause, 300)
})
