import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { MultiTableDocument, MultiTableField, MultiTableView } from '../src/shared/multi-table/index.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()

const rowsOf = (page: Page) => page.locator('tr[data-multi-table-row-id]')
const cellOf = (page: Page, row: number, column: number) =>
  rowsOf(page)
    .nth(row - 1)
    .getByRole('gridcell')
    .nth(column - 1)

/** The texts of a column, from the top. */
const columnOf = async (page: Page, column: number) => {
  const texts = await rowsOf(page).evaluateAll(
    (rows, index) => rows.map(row => row.querySelectorAll('[role="gridcell"]')[index]?.textContent ?? ''),
    column - 1,
  )
  return texts.map(text => text.trim())
}

function tableWith(
  names: string[],
  records: string[][],
  {
    types = {},
    view = {},
  }: { types?: Record<string, MultiTableField['type']>; view?: Partial<MultiTableView> } = {},
): MultiTableDocument {
  return {
    fields: names.map(name => ({ id: name, name, source: { kind: 'manual' }, type: types[name] ?? 'text' })),
    rows: records.map((cells, index) => ({
      cells: Object.fromEntries(cells.map((text, column) => [names[column], text])),
      id: `row-${index + 1}`,
    })),
    title: 'Elsewhere',
    version: 3,
    views: [{ id: 'view-table', name: 'Table', type: 'table', ...view }],
  }
}

const fileOf = (document: object) => JSON.stringify({ type: 'table', version: 1, document })

async function openFile(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { name }).click()
}

async function paste(page: Page, copied: Record<string, string>): Promise<void> {
  await page.evaluate(texts => {
    const clipboardData = new DataTransfer()
    for (const [type, text] of Object.entries(texts)) clipboardData.setData(type, text)
    const event = new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData })
    document.activeElement!.dispatchEvent(event)
  }, copied)
}

test('a new table is filled without a pause, and there again after a restart', async () => {
  const { page } = await shared.open()
  await page.getByRole('button', { name: 'New Database' }).click()
  await page.keyboard.type('People\nAnna\nBen\n')
  await expect.poll(() => columnOf(page, 1)).toEqual(['Anna', 'Ben', ''])
  await page.getByRole('treeitem', { name: 'People' }).waitFor()

  // What stands in an open cell when the window closes is stored, too.
  await page.keyboard.type('Cleo')
  const { page: next } = await shared.startAgain()
  await expect.poll(() => columnOf(next, 1)).toEqual(['Anna', 'Ben', 'Cleo'])
  await cellOf(next, 1, 1).click()
  await next.keyboard.press('Control+z')
  await next.keyboard.press('ArrowDown')
  await next
    .locator('[data-multi-table-cell]:focus')
    .and(cellOf(next, 2, 1))
    .waitFor()
  await expect.poll(() => columnOf(next, 1)).toEqual(['Anna', 'Ben', 'Cleo'])
})

test('letters after turning to a table name and fill nothing until a cell is chosen', async () => {
  const plan = tableWith(['Name'], [['Anna'], ['Ben']])
  const { folder, page } = await shared.open({ files: { 'Notes.md': 'words\n', 'Plan.table': fileOf(plan) } })
  for (const name of ['Plan.table', 'Notes.md']) {
    const file = { name, path: path.join(folder, name) }
    await page.evaluate(
      detail => {
        window.dispatchEvent(new CustomEvent('corvana:workspace-add-file-to-task', { detail }))
      },
      { file },
    )
    await page.getByRole('treeitem', { name: name.split('.')[0]! }).waitFor()
  }
  const title = page.getByRole('textbox', { name: 'Table title' })
  for (const _ of [1, 2]) {
    await page.keyboard.press('Control+2')
    await page.keyboard.type('abc')
    await title.waitFor()
    await page.keyboard.type('def')
    expect(await title.inputValue()).toBe('Plan')
    expect(await columnOf(page, 1)).toEqual(['Anna', 'Ben'])
    await title.click()
    await page.getByRole('button', { name: 'Select the Name column' }).click()
    await page.keyboard.type('ghi')
    expect(await title.inputValue()).toBe('Plan')
    await title.click()
    await page.keyboard.press('Control+1')
    await title.waitFor({ state: 'hidden' })
  }
  expect(readdirSync(folder)).toContain('Plan.table')
})

test('keys move, open, replace and take back', async () => {
  const people = tableWith(['Name', 'Count'], [['Anna'], ['Ben']], { types: { Count: 'number' } })
  const { page } = await shared.open({ files: { 'People.table': fileOf(people) } })
  await openFile(page, 'People.table')
  const focusedCell = () => page.evaluate(() => document.activeElement?.getAttribute('data-multi-table-cell'))
  await cellOf(page, 1, 1).click()
  for (const [key, cell] of [
    ['ArrowUp', 'row-1:Name'],
    ['ArrowRight', 'row-1:Count'],
    ['Tab', 'row-1:Count'],
    ['ArrowDown', 'row-2:Count'],
    ['Control+ArrowRight', 'row-2:Count'],
    ['Control+ArrowUp', 'row-1:Count'],
    ['ArrowDown', 'row-2:Count'],
    ['Shift+Tab', 'row-2:Name'],
    ['End', 'row-2:Count'],
    ['PageUp', 'row-1:Count'],
    ['Home', 'row-1:Name'],
    ['Control+End', 'row-2:Count'],
    ['Home', 'row-2:Name'],
  ] as const) {
    await page.keyboard.press(key)
    await expect.poll(focusedCell, { message: key }).toBe(cell)
  }
  // Who has named the table goes on in the cell that is still chosen.
  await page.getByRole('textbox', { name: 'Table title' }).click()
  await page.keyboard.press('Enter')
  await expect.poll(focusedCell).toBe('row-2:Name')
  await page.keyboard.press('F2')
  await page.keyboard.type('jamin')
  await page.keyboard.press('Escape')
  await expect.poll(() => columnOf(page, 1)).toEqual(['Anna', 'Ben'])
  await page.keyboard.press('Enter')
  await page.keyboard.type('jamin')
  await page.keyboard.press('Tab')
  for (const number of ['12', '-0.5']) {
    await page.keyboard.type(number)
    await page.keyboard.press('Enter')
  }
  await expect.poll(() => columnOf(page, 2)).toEqual(['', '-0.5'])
  await expect.poll(() => columnOf(page, 1)).toEqual(['Anna', 'Benjamin'])
})

test('a paste follows what is shown, and is one step', async () => {
  const document = tableWith(
    ['Name', 'Hidden', 'Count', 'Tags'],
    [
      ['Anna', 'a', '', ''],
      ['Out', 'b'],
      ['Ben', 'c'],
      ['Cleo', 'd'],
    ],
    {
      view: {
        filters: [{ fieldId: 'Name', id: 'filter', operator: 'not-equals', value: 'Out' }],
        hiddenFieldIds: ['Hidden'],
      },
    },
  )
  document.fields[2]!.type = 'number'
  document.fields[3] = { ...document.fields[3]!, optionColors: {}, options: [], type: 'multi-select' }
  document.rows[0]!.cells = { Hidden: 'a', Name: 'Anna' }
  const { folder, page } = await shared.open({ files: { 'People.table': fileOf(document) } })
  await openFile(page, 'People.table')
  await cellOf(page, 2, 1).click()
  const line = (...cells: string[]) => `<tr>${cells.map(cell => `<td>${cell}</td>`).join('')}</tr>`
  await paste(page, {
    'text/html': `<meta charset="utf-8"><table>${line('One<br>line', '1,234.50', 'x, y')}${line('Two', '7', 'x')}${line('3', '3', '3')}</table>`,
    'text/plain': 'ignored',
  })
  const columns = async () => [await columnOf(page, 1), await columnOf(page, 2)]
  // Each line of a cell is a paragraph of its own.
  const pasted = [
    ['Anna', 'One\nline', 'Two'],
    ['', '1234.5', '7'],
  ]
  await expect.poll(columns).toEqual(pasted)
  await page.getByText('Pasted 2 of 3 rows.').waitFor()
  await page.keyboard.press('Control+z')
  await expect.poll(() => columnOf(page, 1)).toEqual(['Anna', 'Ben', 'Cleo'])
  await page.keyboard.press('Control+Shift+z')
  await expect.poll(columns).toEqual(pasted)
  const saved = () => JSON.parse(readFileSync(path.join(folder, 'People.table'), 'utf8')).document
  await expect.poll(() => saved().rows[2].cells.Tags).toEqual(['x', 'y'])
  expect(saved()).toMatchObject({
    rows: [{}, { cells: { Hidden: 'b', Name: 'Out' } }, {}, {}],
    title: 'People',
  })

  // One copied value fills one cell, however many are selected.
  await cellOf(page, 1, 1).click()
  await page.keyboard.press('Control+a')
  await paste(page, { 'text/plain': '7' })
  await expect.poll(columns).toEqual([
    ['7', 'One\nline', 'Two'],
    ['', '1234.5', '7'],
  ])
})

test('records and columns go where they are dragged, and columns are as wide', async () => {
  const people = tableWith(
    ['A', 'B', 'C'],
    ['1', '2', '3', '4', '5', '6'].map(text => [text]),
  )
  const { folder, page } = await shared.open({ files: { 'People.table': fileOf(people) } })
  await openFile(page, 'People.table')
  const select = (row: number) =>
    rowsOf(page)
      .nth(row - 1)
      .getByRole('checkbox', { name: 'Select record' })
  await select(2).click()
  await select(5).click({ modifiers: ['Shift'] })
  await rowsOf(page).nth(2).hover()
  const handle = (await rowsOf(page).nth(2).getByRole('button', { name: 'Row actions' }).boundingBox())!
  const last = (await rowsOf(page).nth(5).boundingBox())!
  await page.mouse.move(handle.x + 5, handle.y + 10)
  await page.mouse.down()
  await page.mouse.move(handle.x + 8, last.y + 20)
  await page.mouse.move(handle.x + 8, last.y + last.height - 4)
  await page.getByText('4 rows', { exact: true }).waitFor()
  await page.mouse.up()
  await expect.poll(() => columnOf(page, 1)).toEqual(['1', '6', '2', '3', '4', '5'])

  const header = (name: string) => page.locator(`th[data-multi-table-column-id="${name}"]`)
  const a = (await header('A').boundingBox())!
  const c = (await header('C').boundingBox())!
  await page.mouse.move(a.x + 60, a.y + 18)
  await page.mouse.down()
  await page.mouse.move(c.x + 100, c.y + 18)
  await page.mouse.move(c.x + 120, c.y + 18)
  await page.mouse.up()
  const names = () =>
    page
      .locator('th[data-multi-table-column-id]')
      .evaluateAll(headers => headers.map(element => element.getAttribute('data-multi-table-column-id')))
  await expect.poll(names).toEqual(['select', 'B', 'C', 'A', 'actions'])
  await expect.poll(() => page.locator('[data-multi-table-column-highlight]').count()).toBe(0)

  const b = (await header('B').boundingBox())!
  await page.mouse.move(b.x + b.width - 3, b.y + 18)
  await page.mouse.down()
  await page.mouse.move(b.x + b.width - 303, b.y + 18)
  await page.mouse.up()
  await expect.poll(async () => (await header('B').boundingBox())!.width).toBe(48)
  const saved = () => JSON.parse(readFileSync(path.join(folder, 'People.table'), 'utf8')).document
  await expect.poll(() => saved().fields[1]).toMatchObject({ id: 'B', width: 48 })
})

test('a file of an older version, or of something else, stays as it is until it is edited', async () => {
  const older = JSON.stringify({
    columns: [{ id: 'a', name: 'Name', type: 'text' }],
    rows: [{ id: 'r', a: 'Anna' }],
    title: 'X',
  })
  const files = {
    'Notes.table': '{ "notes": [1] }',
    'Old.table': older,
    'Plain.table': JSON.stringify(tableWith(['A'], [['1']])),
  }
  const { folder, page } = await shared.open({ files })
  const stored = (name: string) => readFileSync(path.join(folder, name), 'utf8')
  await openFile(page, 'Notes.table')
  await page.getByText('Unable to load this table.').waitFor()
  await page.getByRole('treeitem', { name: 'Plain.table' }).click()
  await cellOf(page, 1, 1).click()
  await expect.poll(() => page.getByLabel('Table title').inputValue()).toBe('Plain')
  expect(stored('Plain.table')).toBe(files['Plain.table'])
  expect(stored('Notes.table')).toBe(files['Notes.table'])

  // Another program writes while something here is not saved yet.
  await page.keyboard.type('mine')
  const others = tableWith(['A'], [['1'], ['theirs']])
  writeFileSync(path.join(folder, 'Plain.table'), fileOf(others))
  await page.keyboard.press('Enter')
  await expect.poll(() => columnOf(page, 1)).toEqual(['mine', 'theirs'])
  await expect
    .poll(() => JSON.parse(stored('Plain.table')).document.rows)
    .toMatchObject([{ cells: { A: 'mine' } }, { cells: { A: 'theirs' } }])
})

test('ten thousand records are walked through by keyboard, and an open cell that is scrolled away is stored', async () => {
  const many = tableWith(
    ['Name'],
    Array.from({ length: 10_000 }, (_, index) => [`${index + 1}`]),
  )
  const { folder, page } = await shared.open({ files: { 'Many.table': fileOf(many) } })
  await openFile(page, 'Many.table')
  await cellOf(page, 1, 1).click()
  for (let step = 0; step < 60; step++) await page.keyboard.press('ArrowDown')
  const active = page.locator('[role=gridcell][tabindex="0"]')
  await expect.poll(() => active.textContent()).toBe('61')
  const isInView = () =>
    active.evaluate(cell => {
      const { left, top } = cell.getBoundingClientRect()
      return cell === document.activeElement && cell.contains(document.elementFromPoint(left + 20, top + 20))
    })
  await expect.poll(isInView).toBe(true)
  await page.keyboard.type('typed')
  await page.locator('[data-multi-table-scroll-area]').evaluate(area => area.scrollTo(0, 200_000))
  await page.getByText('5020', { exact: true }).first().waitFor()
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowDown')
  await expect.poll(async () => [await active.textContent(), await isInView()]).toEqual(['typed', true])
  const stored = () => JSON.parse(readFileSync(path.join(folder, 'Many.table'), 'utf8')).document.rows
  await expect.poll(() => stored()[60].cells).toEqual({ Name: 'typed' })
  expect(stored()).toHaveLength(10_000)
  // Of a long table only the changes are sent, also around what another program has written.
  const file = path.join(folder, 'Many.table')
  writeFileSync(file, readFileSync(file, 'utf8').replace('"Name": "9000"', '"Name": "九千 (neuntausend)"'))
  for (const text of ['next', 'last']) {
    await page.keyboard.press('ArrowDown')
    await page.keyboard.type(text)
    await page.keyboard.press('Tab')
    const names = () => [60, 61, 62, 8999].map(index => stored()[index].cells.Name)
    const last = text === 'last' ? 'last' : '63'
    await expect.poll(names).toEqual(['typed', 'next', last, '九千 (neuntausend)'])
  }
  expect(stored()).toHaveLength(10_000)

  // What is found is shown from its beginning.
  await page.getByRole('button', { name: 'Search records' }).click()
  await page.keyboard.type('1')
  await expect.poll(() => cellOf(page, 2, 1).innerText()).toBe('10')
})

test('a new record of a sorted table is still seen when its name has put it elsewhere', async () => {
  const names = Array.from({ length: 300 }, (_, index) => [`name ${index}`])
  const view = { sorts: [{ desc: false, fieldId: 'Name' }] }
  const { page } = await shared.open({
    files: { 'Sorted.table': fileOf(tableWith(['Name'], names, { view })) },
  })
  await openFile(page, 'Sorted.table')
  await cellOf(page, 1, 1).click()
  await page.keyboard.press('Control+End')
  await page.getByRole('button', { name: 'New record' }).click()
  await page.keyboard.type('first')
  await page.keyboard.press('Enter')
  const record = page.getByText('first', { exact: true })
  const isInView = () =>
    record.evaluate(text => {
      const { left, top } = text.getBoundingClientRect()
      return text.contains(document.elementFromPoint(left + 2, top + 2))
    })
  await expect.poll(isInView).toBe(true)
})

test('a table in a document is edited in its place, and the text around it stays as it is', async () => {
  const table = JSON.stringify(
    { ...tableWith(['A', 'B'], [['1'], ['2'], ['3'], ...Array<string[]>(30).fill([])]), title: 'Database' },
    null,
    2,
  )
  const before = '# Plan\n\n* one\n* two\n\n'
  const fence = (text: string) => `\`\`\`multitable\n${text}\n\`\`\``
  const note = `${before}${fence(table)}\n\nLast __line__.\n\n${fence('{ "older": true }')}\n`
  const { folder, page } = await shared.open({ files: { 'Plan.md': note } })
  const errors: string[] = []
  page.on('pageerror', error => errors.push(error.message))
  await openFile(page, 'Plan.md')
  await page.getByText('Unsupported multi-table document.').waitFor()
  await cellOf(page, 1, 1).click()
  const firstOf = async (column: number) => (await columnOf(page, column)).slice(0, 3)
  const texts = ['a', 'b', 'c']
  for (const text of texts) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  await expect.poll(() => firstOf(1)).toEqual(texts)
  // Where a table is longer than the window, the text goes along with its keys.
  await page.keyboard.press('Control+End')
  const isActiveCellSeen = () =>
    page.evaluate(() => {
      const { bottom, top } = document.activeElement!.getBoundingClientRect()
      return top > 0 && bottom <= innerHeight
    })
  await expect.poll(isActiveCellSeen).toBe(true)
  for (const expected of [
    ['a', 'b', '3'],
    ['a', '2', '3'],
    ['1', '2', '3'],
  ]) {
    await page.keyboard.press('Control+z')
    await expect.poll(() => firstOf(1)).toEqual(expected)
  }
  for (const expected of [['a', '2', '3'], ['a', 'b', '3'], texts]) {
    await page.keyboard.press('Control+Shift+z')
    await expect.poll(() => firstOf(1)).toEqual(expected)
  }
  await cellOf(page, 1, 2).click()
  await page.keyboard.type('open')
  await page.getByText('Last line.').click()
  await expect.poll(() => firstOf(2)).toEqual(['open', '', ''])
  await expect.poll(() => page.locator('[role=gridcell][aria-selected=true]').count()).toBe(0)
  const stored = () => readFileSync(path.join(folder, 'Plan.md'), 'utf8')
  await expect.poll(stored).toContain('"open"')
  expect(stored().startsWith(before)).toBe(true)
  expect(stored().endsWith(`\n\nLast __line__.\n\n${fence('{ "older": true }')}\n`)).toBe(true)
  expect(errors).toEqual([])
})

test('a table is exported where the user says, and a name of another kind is refused', async () => {
  const people = tableWith(['Name'], [['-5'], ['Müller']])
  const { application, folder, page } = await shared.open({ files: { 'People.table': fileOf(people) } })
  await openFile(page, 'People.table')
  await cellOf(page, 1, 1).waitFor()
  const answer = (name: string) =>
    application.main(
      ({ dialog }, filePath) => {
        dialog.showSaveDialog = async () => ({ canceled: false, filePath })
      },
      path.join(folder, name),
    )
  const exportAs = async (format: string) => {
    await page.getByRole('button', { name: 'Task actions' }).click()
    await page.getByRole('menuitem', { name: 'Export' }).click()
    await page.getByRole('menuitem', { name: format }).click()
  }
  await answer('people')
  await exportAs('CSV')
  await page.getByText('Table exported as .csv').waitFor()
  expect(readFileSync(path.join(folder, 'people.csv'), 'utf8')).toBe("\ufeffName\r\n'-5\r\nMüller\r\n")
  await exportAs('PDF')
  await page.getByText('Table exported as .pdf').waitFor()
  expect(readFileSync(path.join(folder, 'people.pdf')).subarray(0, 5).toString()).toBe('%PDF-')
  await expect.poll(() => page.locator('[data-workspace-print-root]').count()).toBe(0)
  await answer('people.txt')
  await exportAs('Spreadsheet')
  await page.getByText('Could not export table.').waitFor()
  await page.getByText('Choose a .xlsx file name.').waitFor()
})
