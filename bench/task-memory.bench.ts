import { writeFileSync } from 'node:fs'
import type { CDPSession, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { makeHome } from '../e2e/support/project.ts'
import type { WindowEvents } from '../src/renderer/base/window-events.ts'

/** By then everything is there that loads on first use. */
const WARM_UP = 10
const TIMES = 200
const MAX_GROWTH_MB = 10
/** On a busy machine a Task takes seconds. */
const PATIENCE_MS = 3_600_000

let application: Application
let devtools: CDPSession
let folder: string
let page: Page

beforeAll(async () => {
  const home = makeHome()
  folder = `${home}/atlas`
  const script = `${home}/agent.json`
  writeFileSync(
    script,
    JSON.stringify({ scenarios: [{ name: 'default', steps: [{ text: 'You wrote: {{message}}' }] }] }),
  )
  application = startApplication({
    content: { files: { 'Words.txt': 'Some words.\n' } },
    env: { CORVANA_SCRIPTED_AGENT: script },
    home,
    project: folder,
  })
  page = await application.window()
  page.setDefaultTimeout(120_000)
  await page.getByRole('region', { name: 'New task' }).waitFor()
  devtools = await page.context().newCDPSession(page)
  // Somebody who agrees whenever he is asked.
  const question = await application.window('native-workspace-close-dialog')
  await question.evaluate(() => {
    const agree = () =>
      document
        .querySelector<HTMLElement>('[role=alertdialog] button:last-of-type:not(:only-of-type)')
        ?.click()
    setInterval(agree, 30)
  })
})
afterAll(() => application?.dispose())

/** What the page holds once everything has been cleared away that can be. */
async function measure() {
  // Closed Tasks are written, and animations run out.
  await page.waitForTimeout(2500)
  for (let turn = 0; turn < 3; turn++) await devtools.send('HeapProfiler.collectGarbage')
  const heap = (await devtools.send('Runtime.getHeapUsage')) as Record<string, number>
  const { jsEventListeners } = await devtools.send('Memory.getDOMCounters')
  return {
    fonts: await page.evaluate(() => document.fonts.size),
    listeners: jsEventListeners,
    megabytes: (heap.usedSize! + (heap.embedderHeapUsedSize ?? 0) + (heap.backingStorageSize ?? 0)) / 1e6,
  }
}

const send = <Name extends keyof WindowEvents>(name: Name, detail: WindowEvents[Name]) =>
  page.evaluate(`window.dispatchEvent(new CustomEvent('${name}', { detail: ${JSON.stringify(detail)} }))`)

const create = (detail: WindowEvents['corvana:workspace-new-task-resource-create']) =>
  send('corvana:workspace-new-task-resource-create', detail)

/** How each comes about, and what shows when it is there. */
const TASKS: Record<string, { open: () => Promise<unknown>; shows: string }> = {
  canvas: { open: () => create({ kind: 'canvas' }), shows: '.tl-canvas' },
  chat: {
    open: () => create({ agentDriverId: 'codex', agentInitialPrompt: 'Hello', kind: 'agent' }),
    shows: ':text("You wrote: Hello")',
  },
  note: { open: () => create({ kind: 'document' }), shows: '.bn-editor' },
  preview: {
    open: () =>
      send('corvana:workspace-open-file-in-new-task', {
        file: { name: 'Words.txt', path: `${folder}/Words.txt` },
      }),
    shows: ':text("Some words.")',
  },
  table: { open: () => create({ kind: 'multi-table' }), shows: '[role=grid]' },
  terminal: { open: () => create({ kind: 'terminal' }), shows: '.xterm-rows' },
  'web page': { open: () => create({ kind: 'browser', url: 'about:blank' }), shows: 'header' },
}

async function openAndClose({ open, shows }: (typeof TASKS)[string]): Promise<void> {
  await open()
  await page.locator(`main section:not([inert]) ${shows}`).first().waitFor()
  const node = await page.locator('[aria-current=page][data-task-node-id]').getAttribute('data-task-node-id')
  await send('corvana:workspace-tab-header-action', { action: 'delete', tabId: node!.slice('tab:'.length) })
  await page.getByRole('region', { name: 'New task' }).waitFor()
}

it.each(Object.keys(TASKS))(
  `a %s that is closed leaves nothing, ${TIMES} times`,
  async name => {
    for (let round = 0; round < WARM_UP; round++) await openAndClose(TASKS[name]!)
    const before = await measure()
    for (let round = 0; round < TIMES; round++) await openAndClose(TASKS[name]!)
    const after = await measure()
    const growth = after.megabytes - before.megabytes
    console.log(
      `${TIMES} times a ${name}: ${growth.toFixed(1)} MB more (limit ${MAX_GROWTH_MB}), ` +
        `${after.listeners - before.listeners} listeners, ${after.fonts - before.fonts} fonts`,
    )
    expect.soft(growth).toBeLessThanOrEqual(MAX_GROWTH_MB)
    // Some come with what the window itself does now and then.
    expect.soft(after.listeners - before.listeners).toBeLessThan(TIMES / 20)
    expect.soft(after.fonts).toBe(before.fonts)
  },
  PATIENCE_MS,
)
