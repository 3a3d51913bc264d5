import {
  createDefaultMultiTableDocument,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableRow,
  readMultiTableDocument,
  storableMultiTableDocument,
} from '../../shared/multi-table/index.ts'
import { UnreadableContent } from '../surface/stored-text.ts'

/**
 * Reads what is stored of a table: in the data of a Task, or in a file, which older versions wrote without its envelope.
 * What was never written is a new table. Anything else is no table, and must not be taken for a new one.
 */
export function readTableText(text: string | undefined): MultiTableDocument {
  const stored = text === undefined ? {} : parse(text)
  const isObject = typeof stored === 'object' && stored !== null && !Array.isArray(stored)
  if (isObject && 'document' in stored) return readTable(stored.document)
  const isNew = isObject && (Object.keys(stored).length === 0 || isEmptyEnvelope(stored))
  return isNew ? createDefaultMultiTableDocument() : readTable(stored)
}

function isEmptyEnvelope(stored: object): boolean {
  return 'type' in stored && stored.type === 'table' && !('fields' in stored)
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (cause) {
    throw new UnreadableContent('It holds no table.', { cause })
  }
}

function readTable(value: unknown): MultiTableDocument {
  const outcome = readMultiTableDocument(value)
  if (outcome.kind === 'invalid') throw new UnreadableContent('It holds no table that can be read here.')
  return outcome.document
}

/**
 * Writes one table again and again. Nearly all of its records are the same each time, and a record's text is kept as long
 * as it is: to write 10,000 of them anew would hold the next key up.
 */
export class TableWriter {
  readonly #texts = new WeakMap<MultiTableRow, string>()
  /** What the records were last checked against. */
  #fields: readonly MultiTableField[] | undefined
  #checked = new WeakSet<MultiTableRow>()

  toFileText(document: MultiTableDocument): string {
    return `{\n  "type": "table",\n  "version": 1,\n  "document": ${this.#text(document)}\n}\n`
  }

  toTaskText(document: MultiTableDocument): string {
    return `{\n  "document": ${this.#text(document)}\n}`
  }

  /** Writes records in advance, in the pauses of the page. The answered function ends it. */
  prepare({ rows }: MultiTableDocument): () => void {
    let next = 0
    let request = 0
    const goOn = (idle: IdleDeadline) => {
      while (next < rows.length && idle.timeRemaining() > 1) this.#rowText(rows[next++]!)
      if (next < rows.length) request = requestIdleCallback(goOn)
    }
    request = requestIdleCallback(goOn)
    return () => cancelIdleCallback(request)
  }

  /** As a member of an object, with its records as they stand in a list. */
  #text(document: MultiTableDocument): string {
    const { fields, title, version, views } = this.#check(document)
    const rows = document.rows.map(row => this.#rowText(row))
    const member = (name: string, value: unknown) =>
      `    "${name}": ${JSON.stringify(value, null, 2).replaceAll('\n', '\n    ')}`
    const members = [
      member('fields', fields),
      rows.length === 0 ? '    "rows": []' : `    "rows": [\n${rows.join(',\n')}\n    ]`,
      member('title', title),
      member('version', version),
      member('views', views),
    ]
    return `{\n${members.join(',\n')}\n  }`
  }

  #rowText(row: MultiTableRow): string {
    let text = this.#texts.get(row)
    if (text === undefined) {
      text = rowText(row)
      this.#texts.set(row, text)
    }
    return text
  }

  /** Only records that are new since the last time are checked, as long as the fields are the same. */
  #check(document: MultiTableDocument): MultiTableDocument {
    if (this.#fields !== document.fields) this.#checked = new WeakSet()
    const rows = document.rows.filter(row => !this.#checked.has(row))
    const checked = storableMultiTableDocument({ ...document, rows })
    for (const row of rows) this.#checked.add(row)
    this.#fields = document.fields
    return checked
  }
}

/** Laid out by hand: to have it done, and moved to its place, takes several times as long. */
function rowText({ cells, id }: MultiTableRow): string {
  const lines: string[] = []
  for (const fieldId of Object.keys(cells)) {
    const value = cells[fieldId]!
    const text = Array.isArray(value) ? listText(value) : JSON.stringify(value)
    lines.push(`          ${JSON.stringify(fieldId)}: ${text}`)
  }
  const members = lines.length === 0 ? '{}' : `{\n${lines.join(',\n')}\n        }`
  return `      {\n        "cells": ${members},\n        "id": ${JSON.stringify(id)}\n      }`
}

function listText(entries: readonly string[]): string {
  const lines = entries.map(entry => `            ${JSON.stringify(entry)}`)
  return lines.length === 0 ? '[]' : `[\n${lines.join(',\n')}\n          ]`
}
