/*
 * Drives tables through the real window, mostly by keyboard, and compares what the cells show with
 * what the project's file stores. Each test opens a project of its own through `openTable`, which
 * writes `Plan.table`, opens it from the file tree and returns `stored` to read it back. Edits
 * reach the disk some time after the key press, so most expectations poll; those that look once
 * come after a wait that has already seen the change. Within a test the steps lean on each other,
 * since the focus that one leaves is where the next one types.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { MultiTableDocument, MultiTableField } from '../src/shared/multi-table/index.ts'
import { shareApplication } from './support/shared-application.ts'

/** Columns of every kind, in the built application. */
const shared = shareApplication()

/**
 * The name serves as id too, which lets records and `cell` address a column by its name. A later
 * rename changes the name alone, so the old one stays the key.
 */
const field = (
  name: string,
  type: MultiTableField['type'],
  more: Partial<MultiTableField> = {},
): MultiTableField => ({ id: name, name, source: { kind: 'manual' }, type, ...more })

const noOptions = { optionColors: {}, options: [] }

function fileOf(fields: MultiTableField[], rows: MultiTableDocument['rows']): string {
  const views = [{ id: 'view-table', name: 'Table', type: 'table' }]
  return JSON.stringify({
    type: 'table',
    version: 1,
    document: { fields, rows, title: 'Plan', version: 3, views },
  })
}

/**
 * Rows get the ids `row-1`, `row-2` and so on in the order given, which `cell` and `focused` rely
 * on.
 */
async function openTable(fields: MultiTableField[], records: MultiTableDocument['rows'][number]['cells'][]) {
  const rows = records.map((cells, index) => ({ cells, id: `row-${index + 1}` }))
  const { application, folder, page } = await shared.open({
    files: { 'Plan.table': fileOf(fields, rows), 'notes.md': '# Notes' },
  })
  await page.getByRole('button', { name: 'Files', exact: true }).click()
  await page.getByRole('treeitem', { name: 'Plan.table' }).click()
  await page.getByRole('grid').waitFor()
  const stored = (): MultiTableDocument =>
    JSON.parse(readFileSync(path.join(folder, 'Plan.table'), 'utf8')).document
  return { application, folder, page, stored }
}

const cell = (page: Page, name: string, row = 1) =>
  page.locator(`[data-multi-table-cell="row-${row}:${name}"]`)

/**
 * Tells which cell has the keyboard, as "row-2:Stage". While an element without that attribute has
 * it, such as an input, the result is null.
 */
const focused = (page: Page) =>
  page.evaluate(() => document.activeElement?.getAttribute('data-multi-table-cell'))

// The second, empty record gives Enter a row to go down to; `enter` then comes back up, so that
// Tab goes on along the first one.
test('a record is filled by keyboard alone, whatever its columns hold', async () => {
  const { page, stored } = await openTable(
    [
      field('Text', 'text'),
      field('Stage', 'select', noOptions),
      field('Tags', 'multi-select', noOptions),
      field('Due', 'date', { dateFormat: 'day-first' }),
      field('Start', 'date'),
      field('Call', 'date', { dateMode: 'datetime', timeFormat: '12h' }),
      field('Site', 'link'),
      field('Who', 'person'),
      field('Count', 'number'),
    ],
    [{}, {}],
  )
  const { keyboard } = page
  // Two of the dates are typed without a year and are expected in the current one.
  const year = new Date().getFullYear()
  /** Leads down the column, and here back to the record. */
  const enter = async (name: string) => {
    await keyboard.press('Enter')
    await expect.poll(() => focused(page)).toBe(`row-2:${name}`)
    await keyboard.press('ArrowUp')
  }
  await cell(page, 'Text').click()
  await keyboard.type('- one')
  // Breaks the line within the cell, where Enter alone would finish it. The text is stored as
  // typed, and its two lines are shown as a list.
  await keyboard.press('Shift+Enter')
  await keyboard.type('- **two**')
  await keyboard.press('Tab')
  await keyboard.type('Later')
  await enter('Stage')
  await keyboard.press('Tab')
  // Enter adds a tag and leaves the editor open for the next. "12345" must stay text although it
  // looks like a number.
  for (const tag of ['12345', 'B', 'C']) {
    await keyboard.type(tag)
    await keyboard.press('Enter')
  }
  // With nothing typed, Backspace takes away the last tag: of "12345", "B" and "C" the first two
  // are left.
  await keyboard.press('Backspace')
  await keyboard.press('Tab')
  // This column puts the day first, so 3/4 is the third of April and is stored as month 04, day
  // 03.
  await keyboard.type('3/4')
  await keyboard.press('Tab')
  await keyboard.type('March 5')
  await enter('Start')
  await keyboard.press('Tab')
  await keyboard.type('9/16/2026')
  // Goes on from the day to the time. "0130PM" then becomes 13:30 in the stored value, though the
  // column shows twelve hours.
  await keyboard.press('ArrowRight')
  await keyboard.type('0130PM')
  await enter('Call')
  await keyboard.press('Tab')
  // Emptying the input again must not close the editor or lose what is typed next.
  await keyboard.type('x')
  await keyboard.press('Backspace')
  await keyboard.type('example.com')
  await enter('Site')
  await keyboard.press('Tab')
  await keyboard.type('Anna')
  await keyboard.press('Tab')
  await keyboard.type('12')
  // Count is filled last. Once the poll below finds its 12 in the file, the link entered before it
  // can be read without polling.
  await keyboard.press('Enter')

  const link = { name: 'example.com', type: 'link', url: 'https://example.com/' }
  await expect
    .poll(() => stored().rows[0]!.cells)
    .toMatchObject({
      Call: '2026-09-16T13:30',
      Count: 12,
      Due: `${year}-04-03`,
      Stage: 'Later',
      Start: `${year}-03-05`,
      Tags: ['12345', 'B'],
      Text: '- one\n- **two**',
      Who: 'Anna',
    })
  // A link cell holds JSON as a string, with its links under `items`, so it is parsed here and not
  // matched with the others. The address has gained its scheme and a final slash.
  expect(JSON.parse(stored().rows[0]!.cells.Site as string).items[0]).toMatchObject(link)
  await expect.poll(() => cell(page, 'Text').locator('li').allInnerTexts()).toEqual(['one', 'two'])
  // The formatted time can hold a special space before "PM"; each kind of white space is made a
  // plain one before comparing.
  await expect
    .poll(async () => (await cell(page, 'Call').innerText()).replace(/\s/g, ' '))
    .toBe('September 16, 2026 at 1:30 PM')
})

test('a typed day counts when another cell is pressed, and one with a time waits for it', async () => {
  const { page, stored } = await openTable(
    [field('Due', 'date'), field('Call', 'date', { dateMode: 'datetime' })],
    [{ Due: '2026-09-01' }, { Due: '2026-09-02' }],
  )
  const { keyboard } = page
  await cell(page, 'Due').click()
  // There is no such day. The first record keeps 2026-09-01, and Enter still leads down to the
  // second, which takes the date typed next.
  await keyboard.type('2026-02-30')
  await keyboard.press('Enter')
  await keyboard.type('9/16/2026')
  // Pressing another cell stores the open date without Enter. The press lands on Call in the first
  // record, where Enter then opens the calendar.
  await cell(page, 'Call').click()
  await keyboard.press('Enter')
  const picker = page.getByRole('dialog', { name: 'Call calendar' })
  // Matches a label that ends like " 15, 2026", whatever the month. The cell was empty, so the
  // month shown depends on the day of the run, and the check further down looks at the end of the
  // value alone.
  await picker.getByRole('button', { name: /\s15, \d{4}$/ }).click()
  // The calendar must still be there after a day is chosen, because this column wants a time as
  // well.
  await picker.getByRole('button', { name: 'Next month' }).waitFor()
  await keyboard.type('0915AM')
  await keyboard.press('Enter')
  await picker.waitFor({ state: 'detached' })
  const dues = () => stored().rows.map(({ cells }) => cells.Due)
  await expect.poll(dues).toEqual(['2026-09-01', '2026-09-16'])
  await expect.poll(() => stored().rows[0]!.cells.Call).toMatch(/-15T09:15$/)
})

test('options are found, marked, made and dropped without a mouse', async () => {
  const stage = field('Stage', 'select', {
    optionColors: { open: 'rose', done: 'cyan' },
    options: ['Open', 'Done'],
  })
  const { page, stored } = await openTable([stage], [{}, { Stage: 'Done' }])
  const { keyboard } = page
  await cell(page, 'Stage').click()
  await keyboard.type('open')
  // `count` doesn't wait. Without this line it could find no "Create" entry simply because the
  // editor hasn't opened yet. None is expected, as "open" matches "Open" whatever the case.
  await page.getByLabel('Create select option').waitFor()
  expect(await page.getByRole('option', { name: /^Create "/ }).count()).toBe(0)
  // Who hears the page is told what Enter will take.
  const taken = await page.getByRole('combobox').getAttribute('aria-activedescendant')
  expect(await page.getByRole('option', { name: 'Open' }).getAttribute('id')).toBe(taken)
  await keyboard.press('Escape')
  await keyboard.press('Enter')
  await page.getByLabel('Create select option').waitFor()
  await keyboard.press('ArrowDown')
  await keyboard.press('Enter')
  await expect.poll(() => focused(page)).toBe('row-2:Stage')
  await expect.poll(() => cell(page, 'Stage').innerText()).toBe('Open')

  await keyboard.type('Later')
  await page.getByRole('option', { name: 'Create "Later"' }).waitFor()
  // Drops the offered "Later": the cell keeps "Done", and the keyboard returns to it.
  await keyboard.press('Escape')
  await expect.poll(() => focused(page)).toBe('row-2:Stage')
  await expect.poll(() => cell(page, 'Stage', 2).innerText()).toBe('Done')
  // Nothing of what was dropped is stored with the next change.
  await keyboard.press('Delete')
  // Polling until the deletion is stored makes sure that the file is newer than the dropped word,
  // so the options can be checked once.
  await expect.poll(() => stored().rows.map(({ cells }) => cells)).toEqual([{ Stage: 'Open' }, {}])
  expect(stored().fields[0]!.options).toEqual(['Open', 'Done'])

  // Half a word is the option that begins like this. Only Enter makes one of it, and of a word that begins none.
  const stages = () => stored().rows.map(row => row.cells.Stage)
  await keyboard.type('do')
  // "do" begins "Done" and no other option yet, so leaving the cell with Tab takes that one.
  await keyboard.press('Tab')
  await expect.poll(stages).toEqual(['Open', 'Done'])
  await cell(page, 'Stage').click()
  await keyboard.type('Doing')
  // Makes the option "Doing" in the first record and goes down to the second. From here on "do"
  // begins two options.
  await keyboard.press('Enter')
  await keyboard.type('do')
  // Leaving by mouse can't decide between "Done" and "Doing", so the second record keeps its
  // value. Enter in the first one, just below, makes "do" an option of its own.
  await cell(page, 'Stage').click()
  await page.getByText('“do” is the beginning of several options.').waitFor()
  await keyboard.type('do')
  await keyboard.press('Enter')
  await expect.poll(stages).toEqual(['do', 'Done'])
  expect(stored().fields[0]!.options).toEqual(['Open', 'Done', 'Doing', 'do'])
})

test('a column is renamed, retyped, moved and extended from its header', async () => {
  const created = field('Created', 'date', {
    role: 'created-time',
    source: { kind: 'system', property: 'created-time' },
  })
  const { page, stored } = await openTable(
    [field('Name', 'text'), field('Stage', 'text'), created],
    [{ Name: 'Anna', Stage: 'Open' }, { Stage: 'Done' }],
  )
  const { keyboard } = page
  // Reads the names from left to right as the header shows them, so one list proves both names and
  // order.
  const headers = () => page.locator('th button[aria-label^="Select the"]').allInnerTexts()
  const openMenu = async (name: string) => {
    await page.getByRole('button', { name: `Select the ${name} column` }).hover()
    await page.getByRole('button', { name: `${name} property menu` }).click()
  }

  await openMenu('Stage')
  const rename = page.getByLabel('Rename the Stage property')
  // An empty name is refused and Enter doesn't close the menu, so "Status" goes into the same
  // input.
  await rename.fill('')
  await page.getByText('Name cannot be empty.').waitFor()
  await keyboard.press('Enter')
  await keyboard.type('Status')
  // The letters typed must not also pick a menu entry by its first letter, or Enter would run that
  // entry instead of renaming.
  expect(await page.locator('[role="menuitem"][data-highlighted]').count()).toBe(0)
  await keyboard.press('Enter')
  await expect.poll(headers).toEqual(['Name', 'Status', 'Created'])

  await openMenu('Status')
  await page.getByRole('menuitem', { name: 'Change type' }).click()
  await page.getByRole('menuitem', { name: 'Select', exact: true }).click()
  // The options are made from the texts in the column, in the order of the records.
  await expect.poll(() => stored().fields[1]).toMatchObject({ options: ['Open', 'Done'], type: 'select' })
  await cell(page, 'Name').click()
  // Takes back the change of type but not the rename before it, which is why the menu is still
  // opened as "Status".
  await keyboard.press('Control+z')
  await expect.poll(() => stored().fields[1]!.type).toBe('text')

  // Thought better of it: the cell that was chosen before has the keyboard again.
  await openMenu('Status')
  await page.getByRole('menuitem', { name: 'Edit property' }).click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  // Acts on the first record's Name, the cell pressed before the menu was opened. What remains is
  // keyed "Stage", the id that the rename left alone.
  await keyboard.press('Delete')
  await expect.poll(() => stored().rows[0]!.cells).toEqual({ Stage: 'Open' })

  await page.getByRole('button', { name: 'Select the Created column' }).dblclick()
  await page.getByText('Created is filled in automatically and keeps its type.').waitFor()
  await page.waitForTimeout(400)
  // Comes after a pause, so the panel must still be open 400 ms after the double click, with its
  // type button out of use.
  expect(await page.getByRole('button', { name: 'Change field type' }).isDisabled()).toBe(true)
  await keyboard.press('Escape')

  // Both places are measured before the drag begins, while the headers still lie where they were.
  const [from, to] = await Promise.all(
    ['Name', 'Created'].map(name =>
      page.getByRole('button', { name: `Select the ${name} column` }).boundingBox(),
    ),
  )
  await page.mouse.move(from!.x + 5, from!.y + 5)
  await page.mouse.down()
  // Moves in steps, so the page sees a drag on its way and not a single jump. The end lies far
  // enough to the right for Name to land behind Created.
  await page.mouse.move(to!.x + 150, to!.y + 5, { steps: 5 })
  await page.mouse.up()
  await expect.poll(headers).toEqual(['Status', 'Created', 'Name'])
  await openMenu('Created')
  await page.getByRole('menuitem', { name: 'Insert left' }).click()
  await page.getByRole('menuitem', { name: 'Number' }).click()
  await expect.poll(headers).toEqual(['Status', 'Number', 'Created', 'Name'])
  await openMenu('Number')
  // Opening the menu puts the keyboard into the name, so typing replaces "Number". A press
  // elsewhere keeps the new name, as Enter does.
  await keyboard.type('Size')
  await page.mouse.click(10, 10)
  await expect.poll(headers).toEqual(['Status', 'Size', 'Created', 'Name'])
})

test('files lie in their cell, are shown large and leave it byte for byte; links open outside', async () => {
  const { application, folder, page, stored } = await openTable(
    [field('Files', 'files'), field('Site', 'link'), field('Text', 'text')],
    [{ Text: 'See [notes](notes.md)' }],
  )
  const { keyboard } = page
  const picture = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64')
  await cell(page, 'Files').focus()
  await keyboard.press('Enter')
  const large = path.join(folder, '../large.png')
  // One byte more than 5 MiB, which is 5,242,881 bytes, and too large to be taken. It lies beside
  // the project's folder, so it isn't one of the project's files.
  writeFileSync(large, Buffer.alloc(5 * 1024 * 1024 + 1))
  await page.getByLabel('Files upload').setInputFiles(large)
  await page.getByText('File upload failed').waitFor()
  await keyboard.press('Escape')
  // Files can't be dragged in from the system here, so the drop is made in the page, with the
  // bytes handed over as base64 text. The second file has one byte more, which sets its content
  // apart from the first.
  await cell(page, 'Files').evaluate((element, content) => {
    const bytes = Uint8Array.from(atob(content), byte => byte.charCodeAt(0))
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([bytes], 'one.gif', { type: 'image/gif' }))
    dataTransfer.items.add(new File([bytes, 'x'], 'two.gif', { type: 'image/gif' }))
    for (const type of ['dragover', 'drop'])
      element.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }))
  }, picture.toString('base64'))
  await expect.poll(() => cell(page, 'Files').locator('img').count()).toBe(2)
  await keyboard.press('Enter')
  const saved = path.join(folder, '../saved.gif')
  // The system's own save dialog is out of the page's reach. It is replaced in the main process
  // before the download is asked for, and answers with a path at once.
  await application.main(({ dialog }, filePath) => {
    dialog.showSaveDialog = async () => ({ canceled: false, filePath })
  }, saved)
  await page.getByRole('button', { name: 'Download one.gif' }).click()
  // A file that is missing or half written gives false, and the poll goes on until the bytes are
  // equal.
  await expect.poll(() => existsSync(saved) && readFileSync(saved).equals(picture)).toBe(true)
  await page.getByRole('button', { name: 'Open two.gif' }).click()
  await page.getByRole('dialog').getByRole('img', { name: 'two.gif' }).waitFor()
  await keyboard.press('Escape')
  await expect.poll(() => focused(page)).toBe('row-1:Files')
  // Two items: the file that was too large has left nothing in the cell.
  await expect.poll(() => JSON.parse(stored().rows[0]!.cells.Files as string).items).toHaveLength(2)

  await keyboard.press('Tab')
  await keyboard.type('a b')
  await keyboard.press('Enter')
  await page.getByText('Enter a valid URL').waitFor()
  await keyboard.press('Escape')
  // An empty cell shows a no-break space. The refused "a b" is gone after Escape.
  await expect.poll(() => cell(page, 'Site').innerText()).toBe('\u00a0')
  await keyboard.type('example.com')
  await keyboard.press('Enter')
  // There is one record, so the first Enter stores the link and stays in the cell, and this one
  // opens the editor again.
  await keyboard.press('Enter')
  await page.getByRole('button', { name: 'Open example.com' }).last().click()
  const external = () => application.main(({ recorded }) => recorded.external)
  // The whole list is compared, so the address must have been handed out exactly once.
  await expect.poll(external).toEqual(['https://example.com/'])

  // A relative link stays in the application: it opens `notes.md`, whose heading `openTable`
  // wrote.
  await cell(page, 'Text').getByRole('button', { name: 'notes' }).click()
  await page.getByRole('heading', { name: 'Notes' }).waitFor()
})
