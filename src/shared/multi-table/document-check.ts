/*
 * Decides whether a value is a version 3 table, and answers with either the document or a list of
 * problems. Wrong shapes and broken rules between parts, such as repeated ids or a view naming an
 * unknown field, are gathered in two lists, and the second counts only when the first is empty.
 * Fields are read before rows and views, whose checks need them. The Zod schema wraps the same
 * function, so both ways in apply the same rules.
 */
import { z } from 'zod'
import { isRecord } from '../unknown-values.ts'
import {
  MULTI_TABLE_FIELD_SCHEMA,
  MULTI_TABLE_VIEW_SCHEMA,
  type MultiTableDocument,
  type MultiTableField,
  type MultiTableView,
  viewFieldIds,
} from './document.ts'
import { isSelectOrMultiSelect } from './field-types.ts'
import { readOptionColors } from './option-colors.ts'
import { optionKey } from './options.ts'
import { ProblemList, type TableProblem } from './problem-list.ts'
import { checkRows } from './row-check.ts'

/**
 * Each side declares the other's member as undefined, so a caller can take both out at once and
 * test `document` to know that `problems` is there otherwise.
 */
export type DocumentCheck =
  { document: MultiTableDocument; problems?: undefined } | { document?: undefined; problems: TableProblem[] }

const DOCUMENT_MEMBERS = new Set(['fields', 'rows', 'title', 'version', 'views'])

/**
 * Checks a whole document: its shapes, then the rules between its parts. The result shares with the value
 * what needed no change; the value itself stays as it is.
 */
export function checkMultiTableDocument(value: unknown): DocumentCheck {
  const shapes = new ProblemList()
  const rules = new ProblemList()
  // A value that is no record is checked as an empty one: it isn't refused at once, but reported
  // for its missing version, title, fields and views.
  const document = isRecord(value) ? value : {}
  for (const member of Object.keys(document)) {
    if (!DOCUMENT_MEMBERS.has(member)) shapes.add(`Unrecognized key: "${member}"`, member)
  }
  if (document.version !== 3) shapes.add('Expected version 3.', 'version')
  const title = typeof document.title === 'string' ? document.title : ''
  if (document.title !== title) shapes.add('Expected a text.', 'title')

  const fields = checkFields(readList(document.fields, MULTI_TABLE_FIELD_SCHEMA, 'fields', shapes), rules)
  const rows = checkRows(document.rows, fields, shapes, rules)
  const views = readList(document.views, MULTI_TABLE_VIEW_SCHEMA, 'views', shapes)
  checkViews(views, fields, rules)

  // Shape problems hide the rule problems, because a list with a wrong shape is read as empty. One
  // malformed field leaves `fields` empty, and then each field id in the views would be reported
  // as unknown, though only that one field is at fault.
  const problems = shapes.found.length > 0 ? shapes.found : rules.found
  return problems.length > 0 ? { problems } : { document: { fields, rows, title, version: 3, views } }
}

/** A whole document with its cross-checks, for wherever a schema is asked for. */
export const MULTI_TABLE_DOCUMENT_SCHEMA = z
  .custom<MultiTableDocument>()
  .transform((value, context): MultiTableDocument => {
    const { document, problems } = checkMultiTableDocument(value)
    if (document) return document
    // `z.custom` without a check lets any value through to here, so these issues are what makes
    // the parse fail; `z.NEVER` only satisfies the return type.
    for (const { message, path } of problems) context.addIssue({ code: 'custom', message, path })
    return z.NEVER
  })

function readList<T>(value: unknown, schema: z.ZodType<T>, member: string, shapes: ProblemList): T[] {
  const list = z.array(schema).safeParse(value)
  if (list.success) return list.data
  for (const issue of list.error.issues) shapes.add(issue.message, member, ...issue.path)
  // A single bad item empties the whole list. That is harmless to the result, since the problems
  // just added keep the document from being returned.
  return []
}

function checkFields(fields: MultiTableField[], rules: ProblemList): MultiTableField[] {
  const ids = new Set<string>()
  return fields.map(field => {
    if (ids.has(field.id)) rules.add(`Duplicate field ID: ${field.id}`, 'fields')
    ids.add(field.id)
    const checked = checkOptions(field, rules)
    for (const message of roleProblems(field)) rules.add(message, 'fields')
    return checked
  })
}

/** The field, its option colours under today's keys. */
function checkOptions(field: MultiTableField, rules: ProblemList): MultiTableField {
  const { options, optionColors } = field
  if (!isSelectOrMultiSelect(field.type)) {
    if (options) rules.add('Only option fields may define options.', 'fields')
    else if (optionColors) rules.add('Only option fields may define option colors.', 'fields')
    return field
  }
  if (!options) {
    rules.add('Select fields must define options.', 'fields')
    return field
  }
  const keys = new Set<string>()
  for (const option of options) {
    // Options are compared by key, not by their text, so two spellings with the same key count as
    // duplicates.
    const key = optionKey(option)
    if (keys.has(key)) rules.add(`Duplicate option: ${option}`, 'fields')
    keys.add(key)
  }
  // Missing colours leave `colors` undefined too, so a select field without a colour map breaks
  // the same rule as one whose map can't be read.
  const colors = optionColors && readOptionColors(options, optionColors)
  if (!colors) rules.add('Option colors must map every configured option exactly once.', 'fields')
  // The field is copied only when its colours were rewritten. A copy with undefined colours can't
  // get out, as the rule added above refuses the document.
  return colors === optionColors ? field : { ...field, optionColors: colors }
}

/**
 * One field can break several rules: a system field without a role gets both the first message and
 * the one about the only system field. A manual Date field with the role `created-time` gets one,
 * because that role needs the system source as well as the type.
 */
function roleProblems({ renderer, role, source, type }: MultiTableField): string[] {
  const problems: string[] = []
  const isSystem = source.kind === 'system'
  if (isSystem && role === undefined) problems.push('System fields must define a semantic role.')
  if (role === 'created-time' && !(isSystem && type === 'date')) {
    problems.push('Created time must be a system Date field.')
  }
  if ((role === 'priority' || role === 'status') && type !== 'select') {
    problems.push('Status and Priority roles require a Select field.')
  }
  if (isSystem && role !== 'created-time') problems.push('Created time is the only v3 system field.')
  if (renderer === 'checkbox' && type !== 'boolean') {
    problems.push('Checkbox renderer requires a Boolean field.')
  }
  return problems
}

function checkViews(views: MultiTableView[], fields: MultiTableField[], rules: ProblemList): void {
  const fieldIds = new Set(fields.map(field => field.id))
  const ids = new Set<string>()
  for (const view of views) {
    if (ids.has(view.id)) rules.add(`Duplicate view ID: ${view.id}`, 'views')
    ids.add(view.id)
    for (const id of viewFieldIds(view)) {
      if (!fieldIds.has(id)) rules.add(`Unknown view field ID: ${id}`, 'views')
    }
  }
}
