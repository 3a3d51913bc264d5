import { readFileSync } from 'node:fs'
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
  await page.getByRole('button', { name: 'Files' }).click()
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
  await expect.poll(() => rowsOf(page).count()).toBe(3)
  await cellOf(page, 1, 1).click()
  await page.keyboard.type('Anna')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Ben')
  await page.keyboard.press('Enter')
  expect(await columnOf(page, 1)).toEqual(['Anna', 'Ben', ''])

  // What stands in an open cell when the window closes is stored, too.
  await page.keyboard.type('Cleo')
  const { page: next } = await shared.startAgain()
  await expect.poll(() => columnOf(next, 1)).toEqual(['Anna', 'Ben', 'Cleo'])
  await cellOf(next, 1, 1).click()
  await next.keyboard.press('Control+z')
  expect(await columnOf(next, 1)).toEqual(['Anna', 'Ben', 'Cleo'])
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
    ['Shift+Tab', 'row-2:Name'],
  ] as const) {
    await page.keyboard.press(key)
    expect(await focusedCell(), key).toBe(cell)
  }
  await page.keyboard.press('F2')
  await page.keyboard.type('jamin')
  await page.keyboard.press('Escape')
  expect(await columnOf(page, 1)).toEqual(['Anna', 'Ben'])
  await page.keyboard.press('Enter')
  await page.keyboard.type('jamin')
  await page.keyboard.press('Tab')
  for (const number of ['12', '-0.5']) {
    await page.keyboard.type(number)
    await page.keyboard.press('Enter')
  }
  expect(await columnOf(page, 2)).toEqual(['', '-0.5'])
  expect(await columnOf(page, 1)).toEqual(['Anna', 'Benjamin'])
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
  const pasted = [
    ['Anna', 'One\nline', 'Two'],
    ['', '1234.5', '7'],
  ]
  expect(await columns()).toEqual(pasted)
  await page.getByText('Pasted 2 of 3 rows.').waitFor()
  await page.keyboard.press('Control+z')
  expect((await columns())[0]).toEqual(['Anna', 'Ben', 'Cleo'])
  await page.keyboard.press('Control+Shift+z')
  expect(await columns()).toEqual(pasted)
  const saved = () => JSON.parse(readFileSync(path.join(folder, 'People.table'), 'utf8')).document
  await expect.poll(() => saved().rows[2].cells.Tags).toEqual(['x', 'y'])
  expect(saved()).toMatchObject({
    rows: [{}, { cells: { Hidden: 'b', Name: 'Out' } }, {}, {}],
    title: 'People',
  })
})
