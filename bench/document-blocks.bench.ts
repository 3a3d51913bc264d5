/*
 * Compares how long the application takes to open Markdown files full of code, Mermaid diagrams,
 * formulas and link previews with opening files of plain text. The contents are built as strings
 * when the module loads and become the project's files; the test then clicks them in the file
 * tree, taking turns between the two kinds. Each round uses up one numbered file of a kind, so the
 * files and the rounds come from the same constant. Between the two comparisons, the test types
 * into a code file that is already open and checks the time of a key.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { compare, timeInTurns, within } from './figures.ts'
import { timeKeys } from './key-times.ts'

const home = mkdtempSync(path.join(tmpdir(), 'corvana-blocks-bench-'))
let application: Application | undefined
afterAll(() => application?.dispose())

const ROUNDS = 3
const list = (count: number, write: (index: number) => string) =>
  Array.from({ length: count }, (_, i) => write(i))

const code = list(
  2000,
  i =>
    `export async function task${i}(input: Record<string, string>): Promise<void> { await run(\`step \${input.name}\`) }`,
).join('\n')

const link = (i: number) =>
  `\`\`\`link-preview\n{"display":"card","showPasteAsMenu":false,"title":"Page ${i}","url":"https://localhost/${i}"}\n\`\`\``
/**
 * Four blocks for each step. With `i + 100` beside `i`, the addresses run from 0 to 199, so no
 * link repeats within a file.
 */
const blocks = list(100, i =>
  [
    `\`\`\`mermaid\nflowchart LR\n  A[Step ${i}] --> B[Next]\n\`\`\``,
    `$$x^{${i}}$$`,
    link(i),
    link(i + 100),
  ].join('\n\n'),
)
/**
 * As many paragraphs as the other file has blocks: 100 steps of four make 400.
 */
const paragraphs = list(400, i => `Paragraph ${i} says what was decided, by whom, and what it was named.`)

/** Each round opens a file that nobody has seen yet. */
const files = Object.fromEntries(
  list(ROUNDS, String).flatMap(round => [
    [`Code ${round}.md`, `# Code\n\n\`\`\`ts\n${code}\n\`\`\`\n`],
    [`Plain ${round}.md`, `# Plain\n\n\`\`\`\n${code}\n\`\`\`\n`],
    [`Blocks ${round}.md`, `# Blocks\n\n${blocks.join('\n\n')}\n`],
    [`Words ${round}.md`, `# Words\n\n${paragraphs.join('\n\n')}\n`],
  ]),
)

async function open(page: Page, name: string): Promise<void> {
  await page.getByRole('treeitem', { name }).click()
  await page
    .locator('.bn-editor:visible')
    .getByRole('heading', { name: name.split(' ')[0] })
    .waitFor()
  // The frame callback runs just before a paint and the timeout after it, so the measured time
  // includes drawing the heading.
  await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve))))
}

test('code, diagrams, formulas and links in documents', async () => {
  const project = path.join(home, 'atlas')
  application = startApplication({ home, project, content: { files: { ...files, 'First.md': '# First\n' } } })
  const page = await application.window()
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await open(page, 'First.md')
  const openInTurns = (ours: string, baseline: string) => {
    // Counts up on its own for each side: three rounds open numbers 0, 1 and 2, and there is no
    // file for a fourth.
    const rounds = { baseline: 0, ours: 0 }
    return timeInTurns(ROUNDS, {
      baseline: () => open(page, `${baseline} ${rounds.baseline++}.md`),
      ours: () => open(page, `${ours} ${rounds.ours++}.md`),
    })
  }
  compare('Open 2,000 lines of code', { ...(await openInTurns('Code', 'Plain')), limit: 1.5 })
  await open(page, 'Code 0.md')
  const editor = page.locator('.bn-editor:visible')
  await editor.locator('code').click({ position: { x: 20, y: 30 } })
  await page.keyboard.press('End')
  await page.waitForTimeout(1000)
  within('A letter in 2,000 lines of code', await timeKeys(page, [...'abcdefghijklmnopqrstuvwxyz']), 50)
  // Reads the text back, because keys that never reached the code block would also look fast.
  expect(await editor.locator('code').textContent()).toContain('xyz')
  compare('Open 100 diagrams, 100 formulas and 200 links', {
    ...(await openInTurns('Blocks', 'Words')),
    limit: 1.2,
  })
})
