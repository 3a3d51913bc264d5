import type { JsonSchema } from './schema-check.ts'
import { choice, integer, list, object, text } from './tool-definition.ts'

const time = {
  type: 'string',
  pattern: '^([01]\\d|2[0-3]):[0-5]\\d$',
  description: 'Local start time, HH:MM.',
}
const date = {
  type: 'string',
  pattern: '^\\d{4}-\\d{2}-\\d{2}$',
  description: 'Day of a one-time run, YYYY-MM-DD.',
}
const every = integer('Only every N days, weeks, months or years, counted from the creation.', {
  minimum: 1,
  maximum: 99,
})
const day = integer('Day of the month.', { minimum: 1, maximum: 31 })
const month = integer('Month of the year.', { minimum: 1, maximum: 12 })
const minutes = integer('Minutes between runs; the first one starts that long after the creation.', {
  minimum: 1,
  maximum: 10_080,
})
const weekdays = list(integer(undefined, { minimum: 0, maximum: 6 }), 'Days of the week, Sunday = 0.', {
  minItems: 1,
  maxItems: 7,
})

const fields = { date, time, every, minutes, weekdays, day, month }
type Field = keyof typeof fields

const SHAPES: Record<string, { required: Field[]; optional?: Field[] }> = {
  once: { required: ['date', 'time'] },
  interval: { required: ['minutes'] },
  daily: { required: ['time'], optional: ['every'] },
  weekdays: { required: ['time'] },
  weekly: { required: ['time', 'weekdays'], optional: ['every'] },
  monthly: { required: ['time', 'day'], optional: ['every'] },
  yearly: { required: ['time', 'day', 'month'], optional: ['every'] },
}

/**
 * The fields stand on the outside as well as in the alternatives, because some agents only show their model the outer
 * ones. The alternatives then say which of them belong together.
 */
export const SCHEDULE_SCHEMA: JsonSchema = {
  ...object({ type: choice(Object.keys(SHAPES), 'How the run repeats.'), ...fields }, ['type']),
  description:
    'When to run. once needs date and time; interval needs minutes; daily and weekdays need time; weekly needs time and weekdays; monthly needs time and day; yearly needs time, day and month.',
  anyOf: Object.entries(SHAPES).map(([type, { required, optional = [] }]) =>
    object(
      {
        type: { const: type },
        ...Object.fromEntries([...required, ...optional].map(name => [name, fields[name]])),
      },
      ['type', ...required],
    ),
  ),
}

export const SCHEDULE_RESULT_FIELDS = {
  id: text(),
  title: text(),
  recurrence: text(),
  timezone: text(),
  nextRunAt: text(),
  reused: { type: 'boolean' },
  redacted: { type: 'boolean' },
}
