/*
 * Measures how long the page stands still while an agent changes a document of 5,000 paragraphs,
 * and how much longer a typed letter then waits. Typing without an agent is timed first as the
 * measure for the rest. Each piece of work then runs twice, once with the frames watched and once
 * under typing. What the agent does comes from a script file, which is rewritten before each
 * message is sent.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, test } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { within } from './figures.ts'
import { timeEachKey } from './key-times.ts'

const home = mkdtempSync(path.join(tmpdir(), 'corvana-document-agent-bench-'))
const script = path.join(home, 'agent.json')
let application: Application | undefined
afterAll(() => application?.dispose())

const paragraphs = Array.from(
  { length: 5000 },
  (_, index) => `Paragraph ${index} says what was **decided**, by whom (and why), and what it was named.`,
)
const textOf = (lines: readonly string[]) => `# Book\n\n${lines.join('\n\n')}\n`

/**
 * `shows` is text that appears in the document once the work has arrived there. In the second
 * piece, positions 7, 507 and so on up to 4507 are rewritten, which makes ten; the other
 * paragraphs are sent word for word as they were.
 */
const WORK = [
  {
    name: 'An agent changes one of 5,000 blocks',
    arguments: { content: 'Changed by the agent.', index: 5 },
    callTool: 'blocknote_update_block',
    limit: 150,
    shows: 'Changed by the agent.',
  },
  {
    name: 'An agent rewrites 5,000 blocks, ten of them anew',
    arguments: {
      markdown: textOf(
        paragraphs.map((text, index) => (index % 500 === 7 ? `Rewritten paragraph ${index}.` : text)),
      ),
    },
    callTool: 'blocknote_update_document',
    limit: 500,
    shows: 'Rewritten paragraph 7.',
  },
]

interface Watched {
  longestPause: number
}

test('an agent works in a long document', async () => {
  application = startApplication({
    content: {
      activeTabId: 'book',
      files: { '.corvana/tabs/book.md': textOf(paragraphs) },
      tabs: [{ id: 'book', kind: 'document', title: 'Book' }],
    },
    env: { CORVANA_SCRIPTED_AGENT: script },
    home,
    project: path.join(home, 'atlas'),
  })
  const page = await application.window()
  const text = page.locator('.bn-editor:visible')
  await text.getByText('Paragraph 4 says').waitFor()
  const dock = page.locator('[data-chat-expanded=true]')
  const letters = Array.from({ length: 60 }, () => 'n')
  // The worst of 60 letters counts, as an average would hide a single stall.
  const longestWait = async () => {
    await text.getByText('Paragraph 3 says').click()
    // Finding the words held the page.
    await page.waitForTimeout(500)
    return Math.max(...(await timeEachKey(page, letters)))
  }
  const alone = await longestWait()
  for (const { arguments: args, callTool, limit, name, shows } of WORK) {
    // The two seconds let the test begin to watch or to type before the tool is called. The
    // closing text tells it that the work is over.
    const steps = [{ wait: 2000 }, { arguments: args, callTool }, { text: `${name}.` }]
    const scenario = JSON.stringify({ scenarios: [{ name: 'default', steps }] })
    writeFileSync(script, scenario)
    await dock.getByRole('textbox').fill('Go on')
    await dock.getByRole('textbox').press('Enter')
    await page.waitForTimeout(1000)
    // Whoever types meanwhile waits as long as no picture comes.
    await page.evaluate(() => {
      const watched = globalThis as unknown as Watched
      // Set back for each piece of work: the loop of the piece before still runs in this page and
      // has gone on raising the value.
      watched.longestPause = 0
      let last = performance.now()
      // Frames come at even distances while the page is free, so the largest gap between two is
      // the longest time it was held.
      const look = () => {
        const now = performance.now()
        watched.longestPause = Math.max(watched.longestPause, now - last)
        last = now
        requestAnimationFrame(look)
      }
      requestAnimationFrame(look)
    })
    // To look for words as a test does would hold the page longer than what is measured.
    await page.waitForFunction(
      end => document.querySelector('[data-chat-expanded=true]')?.textContent.includes(end),
      `${name}.`,
    )
    const pause = await page.evaluate(() => (globalThis as unknown as Watched).longestPause)
    // Waited for after the pause has been read, so the search does not count; it proves that the
    // change reached the document.
    await text.getByText(shows).waitFor()
    within(name, pause, limit)

    // The same words a second time would change nothing in the document. `Changed by the agent.`
    // becomes `Mended by the agent.`, so the second run has real work to do; the lower-case words
    // in the name stay as they are.
    writeFileSync(script, scenario.replaceAll(/Changed|Rewritten/g, 'Mended'))
    await dock.getByRole('textbox').fill('Go on')
    await dock.getByRole('textbox').press('Enter')
    within(
      `${name}: a letter waits longer than the ${alone.toFixed()} ms without it`,
      (await longestWait()) - alone,
      100,
    )
  }
})
