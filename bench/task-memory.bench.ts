/*
 * Opens and closes each kind of Task again and again and checks that memory, listeners, documents,
 * fonts, pages and handles don't pile up. One application serves all the cases, and a case ends
 * each round with the empty "New task" page that the next one starts from. After a warm-up the
 * state is measured once, then again after 40 rounds, and after 200 if the first result looks like
 * too much. Growth of the page's memory is always reckoned for 200 Tasks, so both outcomes meet
 * the same limit.
 */
import { writeFileSync } from 'node:fs'
import { Document, Packer, Paragraph } from 'docx'
import ExcelJS from 'exceljs'
import type { CDPSession, Page } from 'playwright-core'
import PptxGenJS from 'pptxgenjs'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Application, startApplication } from '../e2e/support/application.ts'
import { makeHome } from '../e2e/support/project.ts'
import { Site } from '../e2e/support/site.ts'
import type { WindowEvents } from '../src/renderer/base/window-events.ts'
import { IPC_CHANNELS } from '../src/shared/ipc-channels.ts'

/** By then everything is there that loads on first use. */
const WARM_UP = 10
/** What so many Tasks may leave. */
const ALL = 200
/**
 * Meant for all 200 Tasks together, which leaves 0.05 MB for each.
 */
const MAX_GROWTH_MB = 10
/** Mostly these tell already. What levels off later looks like more than it is, and is opened as often as it takes. */
const FEW = 40
/** On a busy machine a Task takes seconds. */
const PATIENCE_MS = 1_200_000

let application: Application
let devtools: CDPSession
let folder: string
let page: Page
const site = new Site((_request, response) =>
  response.setHeader('content-type', 'text/html').end('<title>Atlas</title>'),
)

const PDF = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 400] /Contents 4 0 R /Resources <</Font <</F 5 0 R>>>>>> endobj
4 0 obj <</Length 42>> stream
BT /F 24 Tf 40 300 Td (Some words.) Tj ET
endstream endobj
5 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj
trailer <</Root 1 0 R>>`

/**
 * Each file holds the same few words, made by a real writer of its format, so nothing binary has
 * to be kept beside the test.
 */
async function officeFiles(): Promise<Record<string, Buffer>> {
  const letter = new Document({ sections: [{ children: [new Paragraph('Some words.')] }] })
  const book = new ExcelJS.Workbook()
  book.addWorksheet('Words').addRow(['Some words.'])
  const talk = new (PptxGenJS as unknown as { new (): PptxGenJS })()
  talk.addSlide().addText('Some words.', { h: 1, w: 5, x: 1, y: 1 })
  return {
    'Words.docx': await Packer.toBuffer(letter),
    'Words.pptx': (await talk.write({ outputType: 'nodebuffer' })) as Buffer,
    'Words.xlsx': Buffer.from(await book.xlsx.writeBuffer()),
  }
}

beforeAll(async () => {
  await site.start()
  const home = makeHome()
  folder = `${home}/atlas`
  const script = `${home}/agent.json`
  // The scripted answer repeats the message, which gives the chat Task a text to wait for: "Hello"
  // comes back as "You wrote: Hello".
  writeFileSync(
    script,
    JSON.stringify({ scenarios: [{ name: 'default', steps: [{ text: 'You wrote: {{message}}' }] }] }),
  )
  application = startApplication({
    content: {
      files: {
        ...(await officeFiles()),
        'Dot.gif': Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64'),
        'Words.pdf': PDF,
        'Words.txt': 'Some words.\n',
      },
    },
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
    // Takes the last button only if there are at least two, so a dialog with a single button is
    // left alone. It is asked every 30 ms for as long as the window lives, since any round may
    // bring the question up.
    const agree = () =>
      document
        .querySelector<HTMLElement>('[role=alertdialog] button:last-of-type:not(:only-of-type)')
        ?.click()
    setInterval(agree, 30)
  })
})
afterAll(async () => {
  await application?.dispose()
  await site.stop()
})

/** What page and main process hold once everything has been cleared away that can be. */
async function measure() {
  // Closed Tasks are written, and animations run out.
  await page.waitForTimeout(2500)
  // Several passes, because what one collection lets go can free more for the next.
  for (let turn = 0; turn < 3; turn++) await devtools.send('HeapProfiler.collectGarbage')
  const heap = (await devtools.send('Runtime.getHeapUsage')) as Record<string, number>
  const { documents, jsEventListeners } = await devtools.send('Memory.getDOMCounters')
  const main = await application.main(() => {
    // The flag is set in a running process and shows only in contexts made afterwards, hence gc is
    // fetched from a new one.
    process.getBuiltinModule('node:v8').setFlagsFromString('--expose-gc')
    process.getBuiltinModule('node:vm').runInNewContext('gc')()
    return {
      // Processes, watchers, connections: whatever somebody has to end.
      handles: process.getActiveResourcesInfo().filter(name => name !== 'Timeout').length,
      megabytes: process.memoryUsage().heapUsed / 1e6,
    }
  })
  // The page's figure adds up the JavaScript heap, the embedder's heap and the backing stores, so
  // a leaked buffer or DOM object counts like a leaked plain object. The last two count as zero if
  // the browser doesn't report them.
  return {
    documents,
    fonts: await page.evaluate(() => document.fonts.size),
    handles: main.handles,
    listeners: jsEventListeners,
    mainMegabytes: main.megabytes,
    megabytes: (heap.usedSize! + (heap.embedderHeapUsedSize ?? 0) + (heap.backingStorageSize ?? 0)) / 1e6,
    pages: (await application.pages()).length,
  }
}

/**
 * The detail travels as JSON inside a script, so it can carry only plain data. An undefined detail
 * still works: it is written into the script as the word undefined.
 */
const send = <Name extends keyof WindowEvents>(name: Name, detail: WindowEvents[Name]) =>
  page.evaluate(`window.dispatchEvent(new CustomEvent('${name}', { detail: ${JSON.stringify(detail)} }))`)

const create = (detail: WindowEvents['corvana:workspace-new-task-resource-create']) =>
  send('corvana:workspace-new-task-resource-create', detail)

/**
 * Returns a function because the table below is built when the module loads, while the folder is
 * only set in beforeAll.
 */
const preview = (name: string) => () =>
  send('corvana:workspace-open-file-in-new-task', { file: { name, path: `${folder}/${name}` } })

/**
 * Cuts the kind and its colon off the attribute: "tab:abc" becomes "abc". It takes the first row
 * of that kind, which is the right one only as long as one Task is open at a time.
 */
const rowId = async (kind: 'group' | 'tab') =>
  (await page.locator(`[data-task-node-id^="${kind}:"]`).first().getAttribute('data-task-node-id'))!.slice(
    kind.length + 1,
  )

const closeTask = async () =>
  send('corvana:workspace-tab-header-action', { action: 'delete', tabId: await rowId('tab') })

/**
 * Without a close of its own, a kind is closed by closeTask. The selector in shows is looked up
 * within the active section of the main area.
 */
interface Opened {
  close?: () => Promise<unknown>
  open: () => Promise<unknown>
  /** What is there in the end. */
  shows: string
}

const TASKS: Record<string, Opened> = {
  canvas: { open: () => create({ kind: 'canvas' }), shows: '.tl-canvas' },
  chat: {
    open: () => create({ agentDriverId: 'codex', agentInitialPrompt: 'Hello', kind: 'agent' }),
    shows: ':text("You wrote: Hello")',
  },
  'design system': {
    // The list of new Tasks is a window of its own, which answers like this.
    open: () =>
      application.main(
        ({ BrowserWindow }, channel) =>
          BrowserWindow.getAllWindows()
            .find(window => !window.getParentWindow())!
            .webContents.send(channel, 'design-system'),
        IPC_CHANNELS.COMMAND_DIALOG_SELECT,
      ),
    shows: '[aria-label="Design tokens"]',
  },
  group: {
    // The group itself has to go, as deleting only the Task inside would leave the group's row
    // behind for the next round.
    close: () => page.locator('[data-task-node-id^="group:"]').press('Delete'),
    // The group comes first because its id is needed to put the document into it. Escape ends the
    // renaming that a new group starts with.
    open: async () => {
      await send('corvana:workspace-create-group', undefined)
      const groupId = await rowId('group')
      await page.getByRole('textbox', { name: /^Rename/ }).press('Escape')
      await send('corvana:workspace-tab-transform', {
        createInGroup: true,
        groupId,
        kind: 'document',
        tabId: '',
      })
    },
    shows: '.bn-editor',
  },
  'mind map': {
    open: async () => {
      await create({ kind: 'canvas' })
      await page.getByRole('button', { exact: true, name: 'Add' }).click()
      await page.getByRole('menuitem', { name: 'Mind map' }).click()
    },
    shows: 'me-tpc',
  },
  note: {
    open: async () => {
      await create({ kind: 'document' })
      await page.getByRole('textbox', { name: /^Rename/ }).press('Escape')
      // Typing before the editor has the focus would send the keys elsewhere.
      await page.locator('.bn-editor:focus').waitFor()
      // With its menu the editor begins to follow places in the text.
      await page.keyboard.press('Enter')
      await page.keyboard.type('/')
      await page.getByRole('listbox', { name: 'Insert a block' }).waitFor()
      await page.keyboard.press('Backspace')
    },
    shows: '.bn-editor',
  },
  PDF: { open: preview('Words.pdf'), shows: '.textLayer :text("Some words.")' },
  picture: { open: preview('Dot.gif'), shows: 'button[aria-label="Preview Dot.gif"]' },
  presentation: { open: preview('Words.pptx'), shows: 'iframe' },
  spreadsheet: { open: preview('Words.xlsx'), shows: ':text("Some words.")' },
  table: { open: () => create({ kind: 'multi-table' }), shows: '[role=grid]' },
  terminal: { open: () => create({ kind: 'terminal' }), shows: '.xterm-rows' },
  text: { open: preview('Words.txt'), shows: ':text("Some words.")' },
  'web page': {
    // The frame around a web page is there before the page is, so this also waits until a page
    // with the site's origin exists.
    open: async () => {
      await create({ kind: 'browser', url: site.origin })
      await application.page(({ origin }) => origin === site.origin, 120_000)
    },
    shows: 'header',
  },
  'Word file': { open: preview('Words.docx'), shows: 'iframe' },
}

async function openAndClose({ close = closeTask, open, shows }: Opened): Promise<void> {
  await open()
  await page.locator(`main section:not([inert]) ${shows}`).first().waitFor()
  // Closing begins only once the content is really on show; otherwise a round could end before the
  // things that might leak were ever made.
  await close()
  await page.getByRole('region', { name: 'New task' }).waitFor()
}

it.each(Object.keys(TASKS))(
  'a %s that is closed leaves nothing',
  async name => {
    // Loads whatever is kept for good after first use, so that it falls before the first
    // measurement and doesn't look like a leak.
    for (let round = 0; round < WARM_UP; round++) await openAndClose(TASKS[name]!)
    const before = await measure()
    const start = performance.now()
    let times = 0
    let after = before
    const more = (what: keyof typeof after) => after[what] - before[what]
    // Scales the growth so far up to 200 Tasks: 1.5 MB after 40 rounds is reckoned as 7.5 MB and
    // passes, 3 MB as 15 MB and doesn't.
    const reckoned = (what: 'mainMegabytes' | 'megabytes') => (more(what) * ALL) / times
    // The count carries over, so a second pass adds 160 rounds to the first 40 and is measured
    // against the same start. A growth that levels off shrinks when spread over more rounds; a
    // steady one stays as large.
    for (const end of [FEW, ALL]) {
      for (; times < end; times++) await openAndClose(TASKS[name]!)
      after = await measure()
      if (reckoned('megabytes') <= MAX_GROWTH_MB) break
    }
    const seconds = (performance.now() - start) / 1000
    console.log(
      `${ALL} times a ${name}: ${reckoned('megabytes').toFixed(1)} MB more (limit ${MAX_GROWTH_MB}), ` +
        `${reckoned('mainMegabytes').toFixed(1)} MB in the main process; ${times} times: ` +
        `${more('listeners')} listeners, ${more('documents')} documents, ${more('fonts')} fonts, ` +
        `${more('pages')} pages, ${more('handles')} handles (${seconds.toFixed(0)} s)`,
    )
    // Soft checks, so that one figure over its limit doesn't hide the others. The counts may grow
    // by fewer than 5, no matter whether 40 or 200 rounds were run. The main process's memory is
    // only printed.
    expect.soft(reckoned('megabytes')).toBeLessThanOrEqual(MAX_GROWTH_MB)
    // A few come with what the window itself does now and then.
    for (const what of ['listeners', 'documents', 'fonts', 'pages', 'handles'] as const)
      expect.soft(more(what), what).toBeLessThan(FEW / 8)
  },
  PATIENCE_MS,
)
