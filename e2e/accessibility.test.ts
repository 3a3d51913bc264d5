/*
 * Runs a check for accessibility faults over the application's pages, table views, settings,
 * welcome and small windows, then presses keys and looks at what has the keyboard or is told to a
 * listener. All tests but the welcome begin with `open`, which fills a project with a note, a
 * table, a scripted answer and Tasks of five kinds. The page, the stored file and the small
 * windows follow a key only after a while, so most results are polled until they fit.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { describe, expect, onTestFinished, test } from 'vitest'
import { type MultiTableField, VIEW_TYPES } from '../src/shared/multi-table/document.ts'
import type { WorkspaceTab } from '../src/shared/workspace-record.ts'
import { accessibilityFaults } from './support/accessibility.ts'
import { startApplication } from './support/application.ts'
import { shareApplication } from './support/shared-application.ts'

/** For who uses the keyboard alone, and for who listens. */

const shared = shareApplication({ scriptedAgent: true })

const TODOS = '- [ ] Buy milk\n- [ ] Call Bob'
/**
 * A test compares the stored file with this text, character by character, after an undo. It must
 * therefore be written just as the application saves it.
 */
const NOTE = `# Letter\n\nDear Anna.\n\n${TODOS}\n\n> [!NOTE]\n> Mind.\n\n\`\`\`js\nlet a = 1\n\`\`\`\n\nEnd.\n`

/**
 * The name is also the id, so the rows below can key their cells by it.
 */
const field = (name: string, type: MultiTableField['type']): MultiTableField => ({
  id: name,
  name,
  source: { kind: 'manual' },
  type,
})
/**
 * Has one view of each type, named after the type, so that the test of views can pick them from
 * `VIEW_TYPES`. No row has a value for `Done`, so empty cells are checked as well.
 */
const TABLE = JSON.stringify({
  document: {
    fields: [field('Name', 'text'), field('Day', 'date'), field('Done', 'boolean')],
    rows: ['Hammer', 'Nails'].map(name => ({ cells: { Day: '2026-01-02', Name: name }, id: name })),
    title: 'Stock',
    version: 3,
    views: VIEW_TYPES.map(type => ({ id: type, name: type, type })),
  },
  type: 'table',
  version: 1,
})

/**
 * The table comes last: once it is drawn, the parts before it have arrived too.
 */
const ANSWER = 'Here it **is**:\n\n- one\n\n```js\nlet a = 1\n```\n\n| a | b |\n| - | - |\n| 1 | 2 |\n'

async function open() {
  const opened = await shared.open({
    files: { 'Letter.md': NOTE, 'Stock.table': TABLE },
    scenarios: [{ name: 'default', steps: [{ text: ANSWER }] }],
    tabs: (['canvas', 'agent', 'terminal', 'browser', 'design-system'] as const).map(
      (kind): WorkspaceTab => ({ id: kind, kind, title: kind }),
    ),
  })
  const { page } = opened
  // Leaves out whatever lies within something inert, so that a button of the same name on a page
  // not in use isn't taken.
  const inUse = page.locator(':not([inert] *)')
  // `exact` counts for plain strings only. A pattern such as the one for the terminal's start
  // button matches by its own rules.
  const button = (name: string | RegExp) => page.getByRole('button', { exact: true, name }).and(inUse).first()
  const row = (name: string) => page.getByRole('treeitem', { exact: true, name }).and(inUse)
  const openFile = async (name: string) => {
    await button('Files').click()
    await row(name).click()
  }
  return { ...opened, button, openFile, row }
}

/** What has the keyboard, by its name. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const { activeElement: at } = document
    // A label elsewhere goes first, then the element's own label, then its text. The attribute is
    // taken as a single id, so a list of several would find no element.
    const names = at?.getAttribute('aria-labelledby')
    return names ? document.getElementById(names)?.textContent : (at?.ariaLabel ?? at?.textContent)
  })

/** What Enter will take, as it is told. */
const told = (page: Page) =>
  page.evaluate(
    () =>
      document.getElementById(document.activeElement?.getAttribute('aria-activedescendant') ?? '')
        ?.textContent,
  )

describe('a check of what is named, readable and in order finds nothing', () => {
  /** Named by what it does, and not by what stands on it. */
  const isFalseAlarm = (fault: string) =>
    /"(?:Set .+ as the default for new chats|Add folder|Choose a folder|Install .+)"/.test(fault)
  const faults = async (page: Page) => (await accessibilityFaults(page)).filter(fault => !isFalseAlarm(fault))

  test('on pages and Tasks', async () => {
    const { button, openFile, page, row } = await open()
    // Polls, as a page may still be drawing when it is first looked at. Comparing with an empty
    // list makes a failure print the faults themselves, and `message` adds the place.
    const check = (place: string) => expect.poll(() => faults(page), { message: place }).toEqual([])
    await check('home')
    await button('Scheduled').click()
    await check('schedules')
    for (const kind of ['canvas', 'design-system', 'terminal', 'browser', 'agent']) {
      await row(kind).click()
      const start = button(/^(?:Start terminal|Open page)$/)
      // These two kinds show a start button first. It is pressed so that the check sees the
      // terminal and the page, and not just the way in.
      if (kind === 'terminal' || kind === 'browser') await start.click()
      if (kind === 'agent') {
        // Nothing in the chat is clicked before this, so it also relies on the chat taking the
        // keyboard when its row is pressed.
        await page.keyboard.type('Go')
        await page.keyboard.press('Enter')
        await page.getByRole('log').last().getByRole('table').waitFor()
      }
      await check(kind)
    }
    await openFile('Letter.md')
    await page.getByText('Dear Anna.').waitFor()
    await check('note')
  })

  test('in every view of a table', async () => {
    const { button, openFile, page } = await open()
    await openFile('Stock.table')
    for (const view of VIEW_TYPES) {
      await button('Switch view or add view').click()
      await page.getByRole('menu').getByText(view, { exact: true }).click()
      // This button bears the name of the view, so waiting for it keeps the check from passing on
      // the view before.
      await button(`Edit ${view} view`).waitFor()
      await expect.poll(() => faults(page), { message: view }).toEqual([])
    }
  })

  test('in the settings', async () => {
    const { button, page } = await open()
    await button('打开设置').click()
    const pages = page.getByRole('navigation', { name: 'Settings' }).getByRole('listitem')
    for (const entry of await pages.all()) {
      await entry.getByRole('button').click()
      await expect.poll(() => faults(page), { message: await entry.innerText() }).toEqual([])
    }
  })

  test('in the welcome', async () => {
    const application = startApplication({ guest: false })
    onTestFinished(() => application.dispose())
    const page = await application.window()
    // Maps each button to the heading of the step it leads to. The order matters, as a button is
    // there only on its own step.
    const steps = {
      'Continue without signing in': 'Connect your agents',
      Continue: 'Choose a folder to work in',
    }
    for (const [name, title] of Object.entries(steps)) {
      await expect.poll(() => faults(page)).toEqual([])
      await page.getByRole('button', { exact: true, name }).press('Enter')
      await page.getByRole('heading', { name: title }).waitFor()
    }
    // The loop checks a step before it leaves it. Two presses lead through three steps, so the
    // last one is checked here.
    await expect.poll(() => faults(page)).toEqual([])
  })

  test('in the small windows', async () => {
    const { application, button, page } = await open()
    // Each window by the name `application.window` finds it under, with the way to it from the
    // main window.
    const windows = {
      'native-command-dialog': () => button('New tab').click(),
      'native-global-tab-search': () => button('Search tasks or files').click(),
      'native-import-file-dialog': async () => {
        await button('Create New').click()
        await page.getByRole('menuitem', { name: 'Import file' }).click()
      },
      'native-new-workspace-dialog': async () => {
        await button(/^切换工作区/).click()
        await page.getByRole('menuitem', { name: 'New workspace' }).click()
      },
    }
    for (const [view, show] of Object.entries(windows)) {
      await show()
      const small = await application.window(view)
      await small.getByRole('dialog').first().waitFor()
      await expect.poll(() => faults(small), { message: view }).toEqual([])
      // Closes the window, so that the main one can be used to ask for the next.
      await small.keyboard.press('Escape')
    }
  })
})

test('keys on the boxes and buttons within a note are for those, and change no words', async () => {
  const { folder, openFile, page } = await open()
  await openFile('Letter.md')
  await page.getByText('Dear Anna.').click()
  await page.keyboard.press('Escape')
  const names: unknown[] = []
  for (let count = 0; count < 5; count++) {
    // After Escape, Tab goes through the controls within the note in their order, and no longer
    // belongs to the text.
    await page.keyboard.press('Tab')
    names.push(await focused(page))
  }
  expect(names).toEqual([
    'Buy milk',
    'Call Bob',
    expect.stringContaining('callout icon'),
    'Code language',
    'Copy code',
  ])
  const box = page.getByRole('checkbox', { name: 'Buy milk' })
  await box.focus()
  // Only Space may tick the box. If Enter did so too, Space would take the tick away again and the
  // file would still have `[ ]`. Backspace and Delete must not remove the item, nor ArrowDown move
  // on from it.
  for (const key of ['Enter', 'Backspace', 'Delete', 'ArrowDown', 'Space']) await page.keyboard.press(key)
  // Each `toBe` on this reads the file anew until it fits, since saving comes some time after the
  // key.
  const stored = expect.poll(() => readFileSync(path.join(folder, 'Letter.md'), 'utf8'))
  await stored.toBe(NOTE.replace('[ ] Buy', '[x] Buy'))
  // The next key is for the same box, and undo for the note.
  expect(await focused(page)).toBe('Buy milk')
  await page.keyboard.press('Control+z')
  await stored.toBe(NOTE)
})

test('lists that the keyboard isn’t in tell what Enter will take', async () => {
  const { application, button, openFile, page } = await open()
  await openFile('Letter.md')
  await page.getByText('End.').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.keyboard.type('/')
  const first = await page.getByRole('option').first().innerText()
  // The keyboard stays in the note while the list is open. The marked entry is known only through
  // `aria-activedescendant`, which `told` follows.
  await expect.poll(() => told(page)).toContain(first)
  await page.keyboard.press('ArrowDown')
  await expect.poll(() => told(page)).toBe('Text')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Enter')
  await page.keyboard.type(':smile')
  await expect.poll(() => told(page)).toBe('😄')
  await page.keyboard.press('ArrowRight')
  // Shows that the mark has moved. Without this, the check after ArrowLeft would pass even if
  // neither arrow did anything.
  await expect.poll(() => told(page)).not.toBe('😄')
  await page.keyboard.press('ArrowLeft')
  await expect.poll(() => told(page)).toBe('😄')
  await page.keyboard.press('Escape')

  for (const [name, view] of [
    ['New tab', 'native-command-dialog'],
    ['Search tasks or files', 'native-global-tab-search'],
  ] as const) {
    await button(name).click()
    const small = await application.window(view)
    for (const key of ['ArrowDown', 'ArrowDown']) {
      const marked = small.getByRole('option', { selected: true })
      // Both texts are read anew in each try, because the mark may move between two of them. The
      // check comes before the key, so the first round is about the entry marked when the window
      // opens.
      await expect.poll(async () => (await told(small)) === (await marked.textContent())).toBe(true)
      await small.keyboard.press(key)
    }
    await small.keyboard.press('Escape')
  }
})

test('who goes to another page by keyboard goes on from there', async () => {
  const { button, page } = await open()
  for (const [name, place] of [
    ['Files', 'No file open'],
    ['打开设置', 'General'],
  ] as const) {
    // Focus and Enter stand in for a click, so the keyboard starts out on the button and has to be
    // moved to the new page.
    await button(name).focus()
    await page.keyboard.press('Enter')
    await expect.poll(() => focused(page)).toBe(place)
  }
})

test('what a terminal prints is told once somebody listens', async () => {
  const { application, button, page, row } = await open()
  await row('terminal').click()
  await button('Start terminal').click()
  await application.main(({ app }) => {
    // Switched on only after the terminal has started, so one that is already running must take
    // notice.
    app.accessibilitySupportEnabled = true
  })
  // The shell works out the sum. The typed line itself has no 42 in it, so only what is printed
  // can satisfy the check.
  await page.keyboard.type('echo $((40 + 2))\r')
  await expect.poll(() => page.locator('.xterm .live-region').textContent()).toContain('42')
})
