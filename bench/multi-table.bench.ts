/*
 * Measures reading and querying a table of 10,000 rows. The table and its text are made once as
 * the module loads, so building and writing them is in none of the times. Parsing is held against
 * a bare JSON.parse of the same text, the queries against a fixed limit.
 */
import { test } from 'vitest'
import {
  createDefaultMultiTableDocument,
  filterMultiTableRows,
  parseMultiTableDocument,
  serializeMultiTableDocument,
  sortMultiTableRows,
} from '../src/shared/multi-table/index.ts'
import { compare, medianTime, within } from './figures.ts'
import { tableOf } from './large-table.ts'

const { fields, rows } = tableOf(10_000)
const text = serializeMultiTableDocument({ ...createDefaultMultiTableDocument(), fields, rows, views: [] })

test('reads a table of 10,000 rows and 20 fields', async () => {
  const ours = await medianTime(15, () => parseMultiTableDocument(text))
  const baseline = await medianTime(15, () => JSON.parse(text))
  compare('Parse and validate a table', { ours, baseline, limit: 2 })
})

test('filters, searches and sorts it', async () => {
  const conditions = [
    { fieldId: 'field-2', id: 'a', operator: 'not-equals', value: 'blocked' },
    { fieldId: 'field-3', id: 'b', operator: 'after', value: '2026-02-01' },
  ]
  const sorts = [
    { desc: false, fieldId: 'field-2' },
    { desc: true, fieldId: 'field-0' },
  ]
  // One time for the three calls together. The second searches for words that no cell contains, so
  // no row matches. The sort begins with a field of four values, whose many ties leave work for
  // the second.
  const ms = await medianTime(9, () => {
    filterMultiTableRows(rows, fields, '', conditions)
    filterMultiTableRows(rows, fields, 'found nowhere', [])
    sortMultiTableRows(rows, fields, sorts)
  })
  within('Filter, search and sort a table', ms, 300)
})
