/*
 * Times writing in large documents: a note of 5,000 blocks, tables with many cells, and a note of
 * 8 MB. Each test starts its own application on its own project within one temporary folder, opens
 * the large file and waits before it types. `keyTimes` measures inside the page, from the key to
 * just after the next frame, so the driver's round trips don't count. The first test also times
 * menus, Enter and undo, and puts a short note through the same steps for comparison.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { onTestFinished, test } from 'vitest'
import { startApplication } from '../e2e/support/application.ts'
import { within } from './figures.ts'
import { median, timeKeys, timeUntilShown } from './key-times.ts'

const home = mkdtempSync(path.join(tmpdir(), 'corvana-writing-bench-'))
const project = path.join(home, 'atlas')

/** What people write: mostly plain paragraphs and lists, with marks here and there. */
function writtenBlocks(count: number): string {
  // One block fewer than asked for, as the title is the first. The first match wins: 0 is a
  // heading, 1 a list, and 31 a paragraph with a link though it would fit the list as well.
  // Paragraph 4, which the tests click, is a plain one.
  const blocks = Array.from({ length: count - 1 }, (_, index) => {
    const sentence = `Paragraph ${index} says what was **decided**, by whom (and why), and what it was named.`
    if (index % 20 === 0) return `## Part ${index / 20}`
    if (index % 7 === 3)
      return `${sentence} See [its page](https://example.com/${index}) and \`src/main.ts\`.`
    if (index % 5 === 1) return `- ${sentence}\n  1. inside\n`
    return sentence
  })
  return `# Book\n\n${blocks.join('\n\n')}\n`
}

/**
 * What `keyTimes` leaves on the page's global object, to be found again by its later calls into
 * the page.
 */
interface Timed {
  keyTimes: number[]
  stopTimes: () => void
}

/** From the key to the picture that shows what it did. */
async function keyTimes(page: Page, keys: readonly string[]): Promise<number[]> {
  await page.evaluate(() => {
    const times: number[] = []
    Object.assign(globalThis, { keyTimes: times })
    const listen = () => {
      // The listener is on the document and in the capture phase, so it runs before the editor's
      // own handlers and their work is counted.
      const start = performance.now()
      // A frame callback runs before the frame is painted. The timeout set within it comes after,
      // so the painting is counted too.
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - start)))
    }
    // Takes the same function and the same capture flag, or the listener would stay and the next
    // call would measure with two.
    Object.assign(globalThis, { stopTimes: () => document.removeEventListener('keydown', listen, true) })
    document.addEventListener('keydown', listen, true)
  })
  for (const [index, key] of keys.entries()) {
    await page.keyboard.press(key)
    // `index` is how many keys came before. For the first key this waits for more than 0 times, so
    // no key is pressed while the one before is still being drawn.
    await page.waitForFunction(count => (globalThis as unknown as Timed).keyTimes.length > count, index)
    await page.waitForTimeout(60)
  }
  return page.evaluate(() => {
    const timed = globalThis as unknown as Timed
    timed.stopTimes()
    return timed.keyTimes
  })
}

/**
 * In milliseconds. Each name must also be one in `figures`, where the loop at the end of the test
 * looks it up.
 */
const LIMITS = {
  open: 2500,
  letter: 50,
  enter: 120,
  undo: 120,
  save: 150,
  slashMenu: 200,
  selectionMenu: 100,
}

test('writing in 5,000 blocks', async () => {
  const application = startApplication({
    home,
    project,
    content: { files: { 'Book.md': writtenBlocks(5000), 'Short.md': writtenBlocks(100) } },
  })
  // Registered right after the start, so the application is disposed even if a later step fails.
  onTestFinished(() => application.dispose())
  const page = await application.window()
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  const shown = page.locator('.bn-editor:visible')
  const measure = async (file: string, name: string) => {
    const start = Date.now()
    await page.getByRole('treeitem', { name: file }).click()
    await shown.getByText('Paragraph 4 says').waitFor()
    // The text being in the document isn't enough: this waits until a frame with it has been
    // painted.
    await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
    const opened = Date.now() - start
    await shown.getByText('Paragraph 4 says').click()
    await page.keyboard.press('End')
    await page.waitForTimeout(1000)
    const letters = await keyTimes(page, [...'abcdefghijklmnopqrstuvwxyz'])
    const enters: number[] = []
    const undos: number[] = []
    for (let round = 0; round < 7; round++) {
      // What is typed in one go is undone in one go.
      await page.waitForTimeout(600)
      // The undo takes back the new line, so each round starts from the same text.
      enters.push(...(await keyTimes(page, ['Enter'])))
      undos.push(...(await keyTimes(page, ['Control+z'])))
    }
    const slashMenus: number[] = []
    const selectionMenus: number[] = []
    for (let round = 0; round < 7; round++) {
      await shown.getByText('Paragraph 4 says').click()
      await page.keyboard.press('End')
      await page.keyboard.press('Enter')
      await page.waitForTimeout(300)
      const list = '[data-corvana-slash-menu]'
      slashMenus.push(await timeUntilShown(page, 'keydown', list, () => page.keyboard.press('/')))
      await page.keyboard.press('Escape')
      await page.keyboard.press('Backspace')
      const word = shown.getByText('decided').first()
      const menu = '.document-selection-menu'
      selectionMenus.push(await timeUntilShown(page, 'dblclick', menu, () => word.dblclick()))
      await page.keyboard.press('Escape')
    }
    // The letters serve for two figures. With 90, 12, 70 and 11 ms, the save is 70: the slowest,
    // with the first letter left out.
    const figures = {
      open: opened,
      letter: median(letters),
      enter: median(enters),
      undo: median(undos),
      // Saves fall between the letters.
      save: Math.max(...letters.slice(1)),
      slashMenu: median(slashMenus),
      selectionMenu: median(selectionMenus),
    }
    console.log(name, figures)
    return figures
  }
  // Its figures are only printed. As it goes first, it also bears what only the first note opened
  // has to pay.
  await measure('Short.md', '100 blocks')
  const figures = await measure('Book.md', '5,000 blocks')
  for (const [what, limit] of Object.entries(LIMITS)) {
    within(`5,000 blocks: ${what}`, figures[what as keyof typeof LIMITS], limit)
  }
})

function writtenTable(rows: number, columns: number): string {
  const row = (cell: (column: number) => string) =>
    `| ${Array.from({ length: columns }, (_, column) => cell(column)).join(' | ')} |`
  // The row of names counts as one of the rows: 500 gives cells numbered 0 to 498 below it.
  const cells = Array.from({ length: rows - 1 }, (_, index) => row(column => `cell ${index} ${column}`))
  return `# Table\n\n${row(column => `Name ${column}`)}\n${row(() => '---')}\n${cells.join('\n')}\n`
}

test('large tables', async () => {
  const files = {
    'Large.md': writtenTable(500, 30),
    'Long.md': writtenTable(300, 6),
    'First.md': '# First\n',
  }
  const application = startApplication({ project: path.join(home, 'tables'), content: { files } })
  onTestFinished(() => application.dispose())
  const page = await application.window()
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  const cell = (text: string) => page.locator('.bn-editor:visible td', { hasText: text }).first()
  // A small note goes first, so an editor has already been shown when the large table is opened.
  await page.getByRole('treeitem', { name: 'First.md' }).click()
  await page.locator('.bn-editor:visible').waitFor()
  // The table counts as open once its 500th row is there, which is its last.
  const opened = await timeUntilShown(page, 'pointerup', '.bn-editor tr:nth-child(500)', () =>
    page.getByRole('treeitem', { name: 'Large.md' }).click(),
  )
  within('Open a table of 500 × 30 cells', opened, 2000)
  await page.getByRole('treeitem', { name: 'Long.md' }).click()
  await cell('cell 4 2').click()
  await page.keyboard.press('End')
  await page.waitForTimeout(1000)
  within('A letter in a table of 300 × 6 cells', await timeKeys(page, [...'abcdefghijklmnopqrstuvwxyz']), 50)
})

test('a note of 8 MB', async () => {
  const count = 30_000
  const sentence = (index: number) =>
    `Paragraph ${index} says what was **decided**, by whom (and why), and what it was named. `
  // A sentence has about 85 characters. Three to a paragraph make some 255, and 30,000 of those
  // come near 8 MB.
  const blocks = Array.from({ length: count }, (_, index) => sentence(index).repeat(3).trim())
  const files = { 'First.md': '# First\n', 'Huge.md': `# Huge\n\n${blocks.join('\n\n')}\n` }
  const application = startApplication({ project: path.join(home, 'huge'), content: { files } })
  onTestFinished(() => application.dispose())
  const page = await application.window()
  // Opening may take long. With more time to wait, a slow one ends as a figure over its limit and
  // not as a timeout.
  page.setDefaultTimeout(120_000)
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'First.md' }).click()
  await page.locator('.bn-editor:visible').waitFor()
  const opened = await timeUntilShown(page, 'pointerup', `.bn-block-outer:nth-child(${count})`, () =>
    page.getByRole('treeitem', { name: 'Huge.md' }).click(),
  )
  within('Open a note of 8 MB', opened, 4000)
  await page.locator('.bn-editor:visible').getByText('Paragraph 4 says').click()
  await page.keyboard.press('End')
  await page.waitForTimeout(2000)
  within('A letter in a note of 8 MB', await timeKeys(page, [...'abcdefghijklmnopqrstuvwxyz']), 50)
})
