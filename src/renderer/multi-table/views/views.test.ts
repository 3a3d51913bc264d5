import { expect, test } from 'vitest'
import {
  type MultiTableField,
  type MultiTableRow,
  type MultiTableView,
  serializeLinkItems,
} from '../../../shared/multi-table/index.ts'
import { calendarDateField, calendarMonthDays, rowsByDay } from './calendar-days.ts'
import { coverOf, galleryCoverField } from './gallery-cover.ts'
import { groupRowsByValue, kanbanGroupField } from './kanban-groups.ts'
import { propertyText, recordTitle, summaryFieldsOf, titleFieldOf } from './record-summary.ts'

const field = (id: string, type: MultiTableField['type'], more: Partial<MultiTableField> = {}) =>
  ({ id, name: id, source: { kind: 'manual' }, type, ...more }) as MultiTableField
const row = (id: string, cells: MultiTableRow['cells']): MultiTableRow => ({ cells, id })
const view: MultiTableView = { id: 'view', name: 'View', type: 'kanban' }

test('a board has a column for each option, then for further values, and one without a value only when needed', () => {
  const stage = field('stage', 'select', { options: ['Open', 'Done'] })
  const columns = (rows: MultiTableRow[]) =>
    groupRowsByValue(rows, stage).map(group => [group.value, group.rows.map(({ id }) => id)])
  expect(columns([row('a', { stage: 'Done' })])).toEqual([
    ['Open', []],
    ['Done', ['a']],
  ])
  expect(columns([row('a', {}), row('b', { stage: 'open' }), row('c', { stage: ' Open ' })])).toEqual([
    ['Open', ['c']],
    ['Done', []],
    ['open', ['b']],
    [undefined, ['a']],
  ])
  const fields = [field('tags', 'multi-select'), field('who', 'person'), stage]
  expect(kanbanGroupField(fields, { ...view, groupByFieldId: 'tags' })?.id).toBe('who')
  expect(kanbanGroupField(fields, { ...view, groupByFieldId: 'stage' })?.id).toBe('stage')
})

test('a calendar shows six weeks from a Sunday on, and each record on the day that its cell names', () => {
  const days = calendarMonthDays(new Date(2026, 1, 1)).map(({ key }) => key)
  expect([days.length, days[0], days.at(-1)]).toEqual([42, '2026-02-01', '2026-03-14'])
  expect(calendarMonthDays(new Date(2026, 8, 1))[0]!.key).toBe('2026-08-30')

  const due = field('due', 'date')
  const rows = [
    row('a', { due: '2026-09-16T09:30' }),
    row('b', { due: 'soon' }),
    row('c', { due: '2026-09-16' }),
  ]
  expect([...rowsByDay(rows, due)]).toEqual([['2026-09-16', [rows[0], rows[2]]]])
  expect(calendarDateField([field('text', 'text'), due], { ...view, calendarDateFieldId: 'gone' })).toBe(due)
})

test('a record is told by its title and a few values, never by the bytes of its files', () => {
  const png = { id: '1', name: 'plan.png', type: 'file', url: 'data:image/png;base64,AAAA' } as const
  const pdf = { id: '2', name: 'plan.pdf', type: 'file', url: 'data:application/pdf;base64,AAAA' } as const
  const files = field('files', 'files')
  const done = field('done', 'boolean')
  const fields = [done, field('name', 'text'), files, field('secret', 'text', { hidden: true })]
  const record = row('a', { done: true, files: serializeLinkItems([pdf, png]), name: ' Plan ' })

  expect(recordTitle(record, titleFieldOf(fields))).toBe('Plan')
  expect(recordTitle(row('b', {}), titleFieldOf(fields, 'done'))).toBe('New page')
  expect(summaryFieldsOf(fields, titleFieldOf(fields)).map(({ id }) => id)).toEqual(['done', 'files'])
  expect(propertyText(files, record.cells.files)).toBe('plan.pdf plan.png')
  expect(coverOf(record, galleryCoverField(fields, view))).toEqual(png)
})
