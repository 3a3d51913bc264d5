import type { MultiTableDocument } from './document.ts'

/** A new table. Its ids are fixed, so that an untouched one can be told by its text. */
export function createDefaultMultiTableDocument(): MultiTableDocument {
  return {
    fields: [
      { id: 'field-text', name: 'Text', source: { kind: 'manual' }, type: 'text' },
      { id: 'field-date', name: 'Date', source: { kind: 'manual' }, type: 'date' },
    ],
    rows: [
      { cells: {}, id: 'row-blank' },
      { cells: {}, id: 'row-blank-2' },
      { cells: {}, id: 'row-blank-3' },
    ],
    title: 'Untitled',
    version: 3,
    views: [{ id: 'view-table', name: 'Table', type: 'table' }],
  }
}
