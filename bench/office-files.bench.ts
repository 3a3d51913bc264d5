/*
 * Makes a long document, a large workbook and a slide show, opens them in the application, and
 * measures two things: how soon the first page is seen, and how long the page is held up at a
 * stretch. The files are built in memory and must be in the project before the application starts.
 * Both helpers put a probe into the page, do the clicking, and then fetch what the probe found.
 */
import { Document, HeadingLevel, Packer, Paragraph } from 'docx'
import ExcelJS from 'exceljs'
import PptxGenJS from 'pptxgenjs'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { makeHome, writeProject } from '../e2e/support/project.ts'
import { medianTime, within } from './figures.ts'

let application: Application
let page: Awaited<ReturnType<Application['window']>>
/**
 * Kept after the setup, so that the bare library can read the very bytes that the application
 * opens.
 */
let workbook: Buffer
afterAll(() => application?.dispose())

const PAGES = 100
const CELLS = { columns: 20, rows: 20_000 }

beforeAll(async () => {
  const document = new Document({
    sections: [
      {
        children: Array.from({ length: PAGES }, (_, index) => [
          new Paragraph({
            heading: HeadingLevel.HEADING_1,
            pageBreakBefore: index > 0,
            text: `Chapter ${index + 1}`,
          }),
          ...Array.from({ length: 30 }, () => new Paragraph('All work and no play makes a dull document.')),
        ]).flat(),
      },
    ],
  })
  const book = new ExcelJS.Workbook()
  const sheet = book.addWorksheet('Numbers')
  for (let row = 0; row < CELLS.rows; row++)
    sheet.addRow(Array.from({ length: CELLS.columns }, (_, column) => row * column))
  workbook = Buffer.from(await book.xlsx.writeBuffer())
  const talk = new (PptxGenJS as unknown as { new (): PptxGenJS })()
  for (let slide = 1; slide <= PAGES; slide++)
    talk.addSlide().addText(`Slide ${slide}`, { h: 1, w: 5, x: 1, y: 1 })
  const home = makeHome()
  writeProject(`${home}/office`, {
    files: {
      'long.docx': await Packer.toBuffer(document),
      'numbers.xlsx': workbook,
      'talk.pptx': (await talk.write({ outputType: 'nodebuffer' })) as Buffer,
    },
  })
  application = startApplication({ home, project: `${home}/office` })
  page = await application.window()
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  // After a start the page goes on loading what will be needed.
  await page.waitForTimeout(5000)
})

/** The longest time for which the page could do nothing else while the work went on. */
async function longestBlock(work: () => Promise<unknown>): Promise<number> {
  await page.evaluate(() => {
    const measured = { longest: 0, last: performance.now(), stopped: false }
    // Sets itself again as a timeout for as long as the work goes on, so a gap between two turns
    // is time in which nothing else could run. Turns at 0, 4, 120 and 125 ms give 116.
    const turn = () => {
      const now = performance.now()
      measured.longest = Math.max(measured.longest, now - measured.last)
      measured.last = now
      if (!measured.stopped) setTimeout(turn)
    }
    turn()
    Object.assign(window, { measured })
  })
  await work()
  return page.evaluate(() => {
    const { measured } = window as unknown as { measured: { longest: number; stopped: boolean } }
    // Without this the chain of timeouts would go on after the measurement.
    measured.stopped = true
    return measured.longest
  })
}

/** From the press to the first frame that shows pages. */
async function firstPages(name: string): Promise<number> {
  await page.evaluate(() => {
    const shown = new Promise<number>(resolve => {
      let start = 0
      // Listens in the capture phase, so the clock starts before the application's own handlers do
      // their work.
      document.addEventListener('pointerdown', () => (start = performance.now()), {
        capture: true,
        once: true,
      })
      const loaded = ({ target }: Event) => {
        // Other things that load are passed over, and the listening goes on until a frame within a
        // section has loaded.
        if (!(target instanceof HTMLIFrameElement) || !target.matches('section iframe')) return
        document.removeEventListener('load', loaded, true)
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)))
      }
      // Load events do not bubble, so the document hears those of its frames only by capturing.
      document.addEventListener('load', loaded, true)
    })
    Object.assign(window, { shown })
  })
  await page.getByRole('treeitem', { name }).click()
  return page.evaluate(() => (window as unknown as { shown: Promise<number> }).shown)
}

it.each([
  ['long.docx', 'Chapter 1'],
  ['talk.pptx', 'Slide 1'],
])(`shows the beginning of ${PAGES} pages of %s`, async (name, text) => {
  const time = await firstPages(name)
  const first = page.frameLocator(`section[aria-label="${name}"] iframe[sandbox="allow-popups"]`).first()
  // Makes sure, outside the measured time, that the frame really shows the beginning. The match is
  // exact, since Slide 1 is also the start of Slide 10.
  await first.getByText(text, { exact: true }).waitFor()
  within(`the first page of ${name}`, time, 1000)
})

it(`reads ${CELLS.rows * CELLS.columns} cells without holding the page`, async () => {
  // The rest of the slides.
  await page.waitForTimeout(3000)
  // Read once in the test's own process, for the log only; no limit depends on it.
  const bare = await medianTime(1, () => new ExcelJS.Workbook().xlsx.load(workbook as unknown as ArrayBuffer))
  const start = performance.now()
  const block = await longestBlock(async () => {
    await page.getByRole('treeitem', { name: 'numbers.xlsx' }).click()
    await page.getByRole('region', { name: /numbers.xlsx, Numbers/ }).waitFor()
  })
  console.log(
    `the workbook: ${(performance.now() - start).toFixed(0)} ms, the bare library ${bare.toFixed(0)} ms`,
  )
  // Even an idle page has gaps between timeouts, so zero would mean that the probe never ran.
  expect(block).toBeGreaterThan(0)
  within('the longest block of the page', block, 100)
})
