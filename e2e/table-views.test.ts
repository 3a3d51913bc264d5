import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { MultiTableDocument, MultiTableField, MultiTableView } from '../src/shared/multi-table/index.ts'
import { shareApplication } from './support/shared-application.ts'

/** How a table is narrowed, ordered and laid out, in the built application. */
const shared = shareApplication()

const FIELDS: MultiTableField[] = [
  { id: 'name', name: 'Name', source: { kind: 'manual' }, type: 'text' },
  {
    id: 'stage',
    name: 'Stage',
    optionColors: { open: 'blue', doing: 'amber', done: 'emerald' },
    options: ['Open', 'Doing', 'Done'],
    source: { kind: 'manual' },
    type: 'select',
  },
  { id: 'count', name: 'Count', source: { kind: 'manual' }, type: 'number' },
  { id: 'due', name: 'Due', source: { kind: 'manual' }, type: 'date' },
]

const RECORDS: MultiTableDocument['rows'][number]['cells'][] = [
  { name: 'Anna', stage: 'Done', count: 3 },
  { name: 'Ben', stage: 'Open', count: 1 },
  { name: 'Cleo', count: 2 },
  { name: 'Dora', stage: 'Open', count: 3 },
]

async function openTable(views: Partial<MultiTableView>[] = [{}], records = RECORDS) {
  const document = {
    fields: FIELDS,
    rows: records.map((cells, index) => ({ cells, id: `row-${index + 1}` })),
    title: 'Plan',
    version: 3,
    views: views.map((view, index) => ({ id: `view-${index}`, name: 'Table', type: 'table', ...view })),
  }
  const { folder, page } = await shared.open({
    files: { 'Plan.table': JSON.stringify({ type: 'table', version: 1, document }) },
  })
  await page.getByRole('button', { name: 'Files', exact: true }).click()
  await page.getByRole('treeitem', { name: 'Plan.table' }).click()
  await page.getByRole('textbox', { name: 'Table title' }).waitFor()
  const stored = (): MultiTableDocument =>
    JSON.parse(readFileSync(path.join(folder, 'Plan.table'), 'utf8')).document
  return { folder, page, stored }
}

/** The first column, from the top. */
const names = (page: Page) => page.locator('[data-multi-table-cell$=":name"]').allInnerTexts()

const choose = async (page: Page, label: string, option: string) => {
  await page.getByRole('combobox', { name: label }).last().click()
  await page.getByRole('option', { name: option, exact: true }).click()
  // As long as it is there, nothing else can be reached, and the next Escape is meant for it.
  await page.getByRole('listbox').waitFor({ state: 'detached' })
}

test('records are searched and narrowed, also by fields that are hidden', async () => {
  const { page, stored } = await openTable([{ hiddenFieldIds: ['stage'] }])
  const { keyboard } = page
  await page.getByRole('gridcell', { name: 'Ben' }).click()
  await page.getByRole('button', { name: 'Search records' }).click()
  await keyboard.type('don')
  await expect.poll(() => names(page)).toEqual(['Anna'])
  // All of this is meant for the search, and what comes behind it for no cell.
  await keyboard.press('Enter')
  await keyboard.type('e')
  await expect.poll(() => stored().views[0]!.search).toBe('done')
  await keyboard.press('Escape')
  for (const key of ['Backspace', 'Enter', 'x']) await keyboard.press(key)
  await expect.poll(() => names(page)).toEqual(['Anna', 'Ben', 'Cleo', 'Dora'])
  await page.getByRole('gridcell', { selected: true }).waitFor({ state: 'detached' })

  const filterByCount = async () => {
    await page.getByRole('button', { name: 'Select the Count column' }).hover()
    await page.getByRole('button', { name: 'Count property menu' }).click()
    await page.getByRole('menuitem', { name: 'Filter' }).click()
    await page.getByRole('combobox', { name: 'Filter comparison' }).waitFor()
  }
  await filterByCount()
  await expect.poll(() => page.getByRole('combobox', { name: 'Filter comparison' }).innerText()).toBe('is')
  await keyboard.type('3')
  await expect.poll(() => names(page)).toEqual(['Anna', 'Dora'])
  await keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await filterByCount()
  await page.getByRole('button', { name: 'Add condition' }).click()
  await choose(page, 'Filter field', 'Stage')
  await choose(page, 'Filter value', 'Open')
  await expect.poll(() => names(page)).toEqual(['Dora'])
  await choose(page, 'Combine conditions', 'any')
  await expect.poll(() => names(page)).toEqual(['Anna', 'Ben', 'Dora'])
  await keyboard.press('Escape')
  await page.getByRole('button', { name: 'Filter 2' }).waitFor()
  await expect.poll(() => stored().views[0]).toMatchObject({ filterConjunction: 'or', filters: [{}, {}] })
})

test('what is typed for a new record that the search hides goes into no other one', async () => {
  const { page, stored } = await openTable([{ search: 'en' }])
  await page.locator('[data-multi-table-cell="row-2:count"]').click()
  await page.getByRole('button', { name: 'New record' }).click()
  await page.getByText('The new record is there, but the search or filter hides it.').waitFor()
  await page.keyboard.type('Fay')
  await page.keyboard.press('Enter')
  await expect.poll(() => stored().rows.length).toBe(5)
  expect(stored().rows[1]!.cells).toEqual(RECORDS[1])
})

test('sort rules are put in order by dragging, and hidden fields come back', async () => {
  const { page, stored } = await openTable()
  const { keyboard } = page
  await page.getByRole('button', { name: 'Sort', exact: true }).click()
  for (const _ of [1, 2, 3]) await page.getByRole('button', { name: 'Add condition' }).click()
  await page.getByText('Option order').waitFor()
  const handle = (name: string) => page.getByRole('button', { name: `Drag ${name} priority` })
  await handle('Stage').hover()
  const [from, to] = await Promise.all([handle('Stage').boundingBox(), handle('Name').boundingBox()])
  await page.mouse.move(from!.x + 5, from!.y + 12)
  await page.mouse.down()
  await page.mouse.move(to!.x + 5, to!.y + 2, { steps: 5 })
  await page.mouse.up()
  await expect.poll(() => names(page)).toEqual(['Ben', 'Dora', 'Anna', 'Cleo'])
  await keyboard.press('Escape')
  const headers = async () =>
    (await page.locator('th').allInnerTexts()).map(text => text.replace(/\s+/g, ' ').trim())
  await expect.poll(headers).toEqual(expect.arrayContaining(['Stage 1', 'Name 2', 'Count 3']))

  await page.getByRole('button', { name: 'Fields', exact: true }).click()
  await page.getByRole('checkbox', { name: 'Toggle Count field visibility' }).click()
  await page.getByRole('button', { name: 'Drag Due to reorder columns' }).focus()
  await keyboard.press('ArrowUp')
  await keyboard.press('ArrowUp')
  await keyboard.press('Escape')
  await expect
    .poll(() => stored().views[0])
    .toMatchObject({ fieldOrder: ['name', 'due', 'stage', 'count'], hiddenFieldIds: ['count'] })
  await page.getByRole('button', { name: 'View', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Show all fields' }).click()
  await page.getByRole('button', { name: 'Select the Count column' }).waitFor()
})

test('checked records go and come back, and a panel closes without touching what is selected', async () => {
  const { folder, page } = await openTable()
  const { keyboard } = page
  for (const row of [1, 2, 3]) await page.getByRole('checkbox').nth(row).check({ force: true })
  await page.getByText('3 selected').waitFor()
  await page.getByRole('button', { name: 'Fields', exact: true }).click()
  await page.getByRole('dialog', { name: 'Fields' }).waitFor()
  await keyboard.press('Escape')
  await page.getByRole('dialog', { name: 'Fields' }).waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Delete selected records' }).click()
  await expect.poll(() => names(page)).toEqual(['Dora'])
  await page.locator('[data-multi-table-cell]').first().click()
  await keyboard.press('Control+z')
  await expect.poll(() => names(page)).toEqual(['Anna', 'Ben', 'Cleo', 'Dora'])

  await page.getByRole('textbox', { name: 'Table title' }).fill('Chapters')
  await keyboard.press('Enter')
  await page.getByRole('treeitem', { name: 'Chapters.table' }).waitFor()
  await expect.poll(() => existsSync(path.join(folder, 'Chapters.table'))).toBe(true)
})

test('a card that is dropped on another one stands beside it, with its value', async () => {
  const { page, stored } = await openTable()
  const { keyboard } = page
  const switcher = page.getByRole('button', { name: 'Switch view or add view' })
  await switcher.click()
  await page.getByRole('menuitem', { name: 'Add new view' }).click()
  await page.getByRole('menuitem', { name: 'Kanban' }).click()
  const column = (name: string) => page.getByRole('region', { name, exact: true })
  const cards = (name: string) => column(name).getByRole('heading', { level: 3 }).allInnerTexts()
  await expect
    .poll(() => Promise.all(['Open', 'Doing', 'Unassigned'].map(cards)))
    .toEqual([['Ben', 'Dora'], [], ['Cleo']])

  const target = column('Open').getByRole('article').filter({ hasText: 'Ben' })
  const { height, width } = (await target.boundingBox())!
  await column('Unassigned')
    .getByRole('article')
    .dragTo(target, { targetPosition: { x: width / 2, y: height - 4 } })
  await expect.poll(() => cards('Open')).toEqual(['Ben', 'Cleo', 'Dora'])
  await expect.poll(() => column('Unassigned').count()).toBe(0)
  await keyboard.press('Control+z')
  await expect.poll(() => cards('Unassigned')).toEqual(['Cleo'])
  await expect.poll(() => cards('Open')).toEqual(['Ben', 'Dora'])

  await page.getByRole('button', { name: 'Edit Kanban view' }).click()
  await page.getByRole('textbox', { name: 'Rename Kanban view' }).and(page.locator(':focus')).waitFor()
  await keyboard.type('Board')
  await keyboard.press('Enter')
  await expect.poll(() => stored().views[1]!.name).toBe('Board')
  await switcher.click()
  await page.getByRole('menuitem', { name: 'Delete current view' }).click()
  await page.getByRole('grid').waitFor()
  const frame = page.locator('[data-multi-table-viewport-border]')
  await expect.poll(async () => (await frame.boundingBox())!.height).toBeGreaterThan(100)
  await switcher.click()
  await page.getByRole('menuitem', { name: 'Add new view' }).waitFor()
  expect(await page.getByRole('menuitem', { name: 'Delete current view' }).count()).toBe(0)
})

test('two fingers move a board sideways over its cards', async () => {
  const { page } = await openTable([{ groupByFieldId: 'stage', type: 'kanban' }])
  const column = page.getByRole('region', { exact: true, name: 'Open' })
  await column.getByRole('article').first().hover()
  const before = (await column.boundingBox())!.x
  await page.mouse.wheel(60, 0)
  await expect.poll(async () => (await column.boundingBox())!.x).toBeLessThan(before)
})

test('calendars, galleries and lists show the same records', async () => {
  const month = new Date().toISOString().slice(0, 7)
  const { page, stored } = await openTable(
    [
      { name: 'Calendar', type: 'calendar' },
      { name: 'Gallery', type: 'gallery' },
      { name: 'List', search: 'nobody', type: 'list' },
    ],
    Array.from({ length: 6 }, (_, index) => ({
      name: `Task ${index}`,
      due: `${month}-16${index ? '' : 'T09:30'}`,
    })),
  )
  const day = page.getByRole('region', { name: `${month}-16` })
  await day.getByText('2 more').waitFor()
  await day.hover()
  await day.getByRole('button', { name: `Add record on ${month}-16` }).click()
  await day.getByText('3 more').waitFor()
  await expect.poll(() => stored().rows.at(-1)!.cells).toEqual({ due: `${month}-16` })

  const show = async (name: string) => {
    await page.getByRole('button', { name: 'Switch view or add view' }).click()
    await page.getByRole('menuitem', { name, exact: true }).click()
  }
  await show('Gallery')
  await expect.poll(() => page.getByRole('article').count()).toBe(7)
  // Behind a full line the button stands on the next one, and is still there to be pressed.
  const add = page.getByRole('button', { name: 'New record' })
  await add.focus()
  for (let count = 8; count <= 20; count++) {
    await page.keyboard.press('Enter')
    await expect.poll(() => stored().rows.length).toBe(count)
  }
  const end = () => add.evaluate(button => button.getBoundingClientRect().bottom - innerHeight)
  await expect.poll(end).toBeLessThanOrEqual(0)
  await show('List')
  await page.getByText('No records in this view').waitFor()
  await page.getByRole('button', { name: 'New record' }).click()
  await expect.poll(() => stored().rows).toHaveLength(21)
})
