/*
 * Checks how the transcript presents a turn: how work is summed up and folded, how an answer's
 * Markdown is shown and copied, where typed keys go, and how scrolling follows the agent.
 * startChat opens a project with a few files and only then hands the scripted agent its steps,
 * since some of them need the project's path. A waitForGo step holds the agent until
 * shared.letGo() is called, so a test can look at a passing state. `application` has to be
 * replaced after a restart, because the clipboard is read through it.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Application } from './support/application.ts'
import { copiedText } from './support/copied-text.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })
let application: Application

const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/** A new chat in a new project, with an agent that plays the given scenarios. */
async function startChat(scenarios: object[] | ((project: string) => object[])): Promise<Page> {
  // The space in "My Notes" matters: the links below write it once as it is and once as %20, and
  // both have to reach their file.
  const files = {
    'My Notes/chart.png': PICTURE,
    'My Notes/plan.md': 'The plan.\n',
    'src/app.ts': 'const once = 1',
  }
  const opened = await shared.open({ files })
  const { folder, page } = opened
  application = opened.application
  // Comes after opening, because a scenario given as a function needs the folder, and before the
  // first message, which the scenario has to answer.
  shared.play(typeof scenarios === 'function' ? scenarios(folder) : scenarios)
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  return page
}

const log = (page: Page) => page.getByRole('log')

/**
 * Returns without waiting for the box to empty, so a caller that goes on at once must wait for
 * something in the log itself.
 */
async function send(page: Page, text: string): Promise<void> {
  const box = page.getByRole('textbox', { name: /^(Tell the Agent|Queue the next message)/ })
  await box.fill(text)
  await box.press('Enter')
}

/**
 * Starts a tool call. It counts as running until done() or a failure with the same id follows.
 */
const call = (id: string, toolName: string, input: object) => ({
  event: { type: 'tool-started', toolCallId: id, toolName, input },
})
const done = (id: string) => ({ event: { type: 'tool-completed', toolCallId: id, output: 'x' } })

test('the work of a turn is told in one line, folds away when it is done, and stays out of the answer', async () => {
  const page = await startChat([
    {
      name: 'default',
      steps: [
        { reasoning: 'The notes come first.' },
        { event: { type: 'provider-retry', attempt: 1, maxRetries: 5 } },
        { waitForGo: true },
        call('1', 'Read', { file_path: 'My Notes/plan.md' }),
        done('1'),
        call('2', 'Read', { file_path: './My Notes/plan.md' }),
        done('2'),
        call('3', 'Bash', { command: 'exit 1' }),
        { event: { type: 'tool-failed', toolCallId: '3', errorText: 'It ended with 1.' } },
        call('4', 'Read', { file_path: 'My Notes/plan.md' }),
        { waitForGo: true },
        done('4'),
        { text: 'The plan **stands**.' },
      ],
    },
  ])
  await send(page, 'How is the plan?')
  // The agent is held at its first waitForGo here. Let go sooner, the notice could be gone before
  // it was seen.
  await log(page).getByText('Reconnecting... waiting for network (attempt 1/5)').waitFor()
  shared.letGo()
  // Call 4 is still open, hence "Reading". Three reads under two spellings, with and without "./",
  // are one file.
  await log(page).getByRole('button', { name: 'Reading 1 file' }).waitFor()
  shared.letGo()
  // The seconds depend on the machine, so any number will do.
  const fold = log(page).getByRole('button', { name: /^Worked for \d+s$/ })
  await fold.waitFor()
  const work = log(page).getByText(/Reconnecting|Read 1 file|exit 1/)
  // Folded means that neither the retry notice, the reads nor the command can be found in the log.
  await expect.poll(() => work.count()).toBe(0)
  await fold.click()
  await log(page).getByRole('button', { name: 'Read 1 file' }).click()
  await log(page).getByRole('link', { name: 'My Notes/plan.md' }).waitFor()
  // Even with both folds open, the failed command isn't spelled out.
  expect(await log(page).getByText('exit 1').count()).toBe(0)

  // The same conversation, opened again.
  await page.waitForTimeout(500)
  const restarted = await shared.startAgain()
  // The clipboard is asked through the running application, and the former one has ended.
  application = restarted.application
  const again = restarted.page
  await log(again).getByText('The plan stands.').waitFor()
  expect(await log(again).getByText('The notes come first.').count()).toBe(0)
  await log(again).getByRole('article', { name: 'Agent' }).getByRole('button', { name: 'Copy' }).click()
  // The page shows "The plan stands.", but the copy keeps the asterisks of the source and leaves
  // the reasoning out.
  await expect.poll(() => copiedText(application, again)).toBe('The plan **stands**.')
})

test('an answer shows what it holds, and its links lead to their files', async () => {
  // The empty line and the two spaces after "x" are there to be lost by a careless copy. The
  // comparison below is exact.
  const code = 'if (a < b) {\n\n  return "x"  \n}'
  const page = await startChat(project => [
    {
      name: 'default',
      steps: [
        {
          text: [
            `See [plan](${project}/My Notes/plan.md) and [the loop](src/app.ts:142).`,
            `\`\`\`ts\n${code}\n\`\`\``,
            '$$a^2$$',
            '![The chart](My%20Notes/chart.png) ![A lost one](lost.png)',
            '```mermaid\ngraph LR\n  A --> B\n```',
            '<img src="x" onerror="document.title=\'stolen\'"><script>document.title="stolen"</script>',
            '[harmless](javascript:document.title="stolen")',
          ].join('\n\n'),
          chunk: 9,
          everyMs: 2,
        },
      ],
    },
  ])
  // Read before the answer arrives, since three pieces of it try to set the title to "stolen".
  const title = await page.title()
  await send(page, 'Show me')
  // Styled spans inside the block appear once the code is highlighted.
  await log(page).locator('pre span[style]').first().waitFor()
  await log(page).locator('.katex').first().waitFor()
  await log(page).locator('figure .chat-diagram svg').getByText('A', { exact: true }).first().waitFor()
  const picture = log(page).getByRole('img', { name: 'The chart' })
  // An image that failed to load has a natural width of 0, so 1 shows that the file was really
  // read.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
  // A picture whose file is missing turns into a link named by its alternative text.
  await log(page).getByRole('link', { name: 'A lost one' }).waitFor()
  await log(page).getByRole('button', { name: 'Copy code' }).first().click()
  await expect.poll(() => copiedText(application, page)).toBe(code)
  await log(page).getByText('harmless').click()
  // Unchanged, so neither the image's error handler, the script nor the clicked link has run.
  expect(await page.title()).toBe(title)

  await log(page).getByRole('link', { name: 'plan' }).click()
  await page.getByRole('treeitem', { name: 'plan' }).waitFor()
  const shown = page.locator('main section:not([inert])')
  await shown.getByText('The plan.').waitFor()

  await page.getByRole('treeitem', { name: 'Show me' }).last().click()
  await log(page).getByRole('link', { name: 'the loop' }).click()
  await shown.getByText('const once = 1').waitFor()
})

test('whoever reads, stops and goes on writing has to go back to the box for none of it', async () => {
  const page = await startChat([
    {
      name: 'work',
      steps: [{ text: 'One more paragraph of the long answer.\n\n'.repeat(80) }, { hang: 'until-stopped' }],
    },
    { name: 'default', steps: [{ text: 'You wrote: {{message}}' }] },
  ])
  const box = page.getByRole('textbox', { name: /^(Tell the Agent|Queue the next message)/ })
  await send(page, 'scenario:work')
  // Clicking the 71st of 80 paragraphs takes the focus out of the box, as reading does.
  await log(page).getByText('One more paragraph').nth(70).click()
  await page.keyboard.type('Half a thought')
  await expect.poll(() => box.inputValue()).toBe('Half a thought')
  await page.getByRole('button', { name: 'Stop generating' }).click()
  await log(page).getByText('You stopped this answer.').waitFor()
  // The first key is a space, which would press a button that still had the focus instead of going
  // into the box.
  await page.keyboard.type(' more')
  await page.keyboard.press('Enter')
  await log(page).getByText('You wrote: Half a thought more').waitFor()
})

test('the transcript follows the agent until the user reads somewhere else', async () => {
  const page = await startChat([
    {
      name: 'default',
      steps: [
        call('1', 'Bash', { command: 'ls' }),
        done('1'),
        { repeat: 60, steps: [{ text: 'One more paragraph of the long answer.\n\n' }, { wait: 50 }] },
        { text: 'The end.' },
      ],
    },
  ])
  const scroll = () => log(page).evaluate(element => element.scrollTop)
  // What is left below the visible part: 0 means the very end.
  const distance = () =>
    log(page).evaluate(element => element.scrollHeight - element.clientHeight - element.scrollTop)
  await send(page, 'Tell me')
  // Beyond 200 there is room for the wheel to go back by 150.
  await expect.poll(scroll, { timeout: 15_000 }).toBeGreaterThan(200)
  // The wheel turns whatever lies under the pointer, so the pointer has to be over the log.
  await log(page).hover()
  await page.mouse.wheel(0, -150)
  // On a busy machine the end is that far away by itself, before the wheel has turned.
  await page.getByRole('button', { name: 'Scroll to latest' }).waitFor()
  await expect.poll(distance).toBeGreaterThan(100)
  // Where the text stands in the window: what is folded above it changes only the scroll position.
  const readPlace = () =>
    log(page)
      .getByText('One more paragraph')
      .nth(5)
      .evaluate(line => Math.round(line.getBoundingClientRect().top))
  let place = await readPlace()
  // Stores each new reading in `place`, so once it answers true, `place` holds the resting
  // position that later checks compare with.
  const isAtRest = async () => {
    const before = place
    await page.waitForTimeout(100)
    place = await readPlace()
    return place === before
  }
  await expect.poll(isAtRest).toBe(true)
  await log(page).getByText('The end.').waitFor({ state: 'attached', timeout: 15_000 })
  // Leaves time for a late scroll to the end, which a check made at once would miss.
  await page.waitForTimeout(500)
  expect(await readPlace()).toBe(place)

  // Another Task and back.
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Chat' }).click()
  await page.getByRole('treeitem', { name: 'Tell me' }).click()
  await expect.poll(readPlace).toBe(place)
  // Coming back to the right place isn't enough. It must also hold after anything that scrolls a
  // little later.
  await page.waitForTimeout(600)
  expect(await readPlace()).toBe(place)
  await page.getByRole('button', { name: 'Scroll to latest' }).click()
  // Less than 2 and not 0, as scroll positions can be fractions of a pixel.
  await expect.poll(distance).toBeLessThan(2)

  // Who followed it and left sees its end.
  await send(page, 'Once more')
  // The first answer has 60 paragraphs, so the 81st shows that the second is well under way when
  // the chat is left.
  await log(page).getByText('One more paragraph').nth(80).waitFor()
  await page.getByRole('treeitem', { name: /^New Chat/ }).click()
  const chat = page.getByRole('treeitem', { name: 'Tell me' })
  // Waits until the answer has ended out of sight, so that the end is new to whoever returns.
  await chat.locator('[data-agent-session-status="completed"]').waitFor()
  await chat.click()
  await expect.poll(distance).toBeLessThan(2)
})
