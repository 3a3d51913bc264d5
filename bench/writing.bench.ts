import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, test } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { within } from './figures.ts'

const home = mkdtempSync(path.join(tmpdir(), 'corvana-writing-bench-'))
const project = path.join(home, 'atlas')
let application: Application | undefined
afterAll(() => application?.dispose())

/** What people write: mostly plain paragraphs and lists, with marks here and there. */
function writtenBlocks(count: number): string {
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
      const start = performance.now()
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - start)))
    }
    Object.assign(globalThis, { stopTimes: () => document.removeEventListener('keydown', listen, true) })
    document.addEventListener('keydown', listen, true)
  })
  for (const [index, key] of keys.entries()) {
    await page.keyboard.press(key)
    await page.waitForFunction(count => (globalThis as unknown as Timed).keyTimes.length > count, index)
    await page.waitForTimeout(60)
  }
  return page.evaluate(() => {
    const timed = globalThis as unknown as Timed
    timed.stopTimes()
    return timed.keyTimes
  })
}

const median = (times: readonly number[]) => [...times].sort((a, b) => a - b)[Math.floor(times.length / 2)]!

const LIMITS = { open: 2500, letter: 50, enter: 120, undo: 120, save: 150 }

test('writing in 5,000 blocks', async () => {
  application = startApplication({
    home,
    project,
    content: { files: { 'Book.md': writtenBlocks(5000), 'Short.md': writtenBlocks(100) } },
  })
  const page = await application.window()
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  const shown = page.locator('.bn-editor:visible')
  const measure = async (file: string, name: string) => {
    const start = Date.now()
    await page.getByRole('treeitem', { name: file }).click()
    await shown.getByText('Paragraph 4 says').waitFor()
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
      enters.push(...(await keyTimes(page, ['Enter'])))
      undos.push(...(await keyTimes(page, ['Control+z'])))
    }
    const figures = {
      open: opened,
      letter: median(letters),
      enter: median(enters),
      undo: median(undos),
      // Saves fall between the letters.
      save: Math.max(...letters.slice(1)),
    }
    console.log(name, figures)
    return figures
  }
  await measure('Short.md', '100 blocks')
  const figures = await measure('Book.md', '5,000 blocks')
  for (const [what, limit] of Object.entries(LIMITS)) {
    within(`5,000 blocks: ${what}`, figures[what as keyof typeof LIMITS], limit)
  }
})
