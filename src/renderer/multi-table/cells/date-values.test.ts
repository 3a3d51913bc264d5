/*
 * Feeds typed texts to parseDateInput and readDateText and stored ones to formatDateCell, and
 * compares the outcome with a literal text. A parsed Date is written as its local day first, so a
 * case stays one readable string. Texts that name no date must come out undefined or empty, and
 * not as some nearby day.
 */
import { expect, test } from 'vitest'
import {
  DATE_FORMATS,
  type MultiTableDateFormat,
  type MultiTableField,
} from '../../../shared/multi-table/index.ts'
import { formatDateSample } from './date-formats.ts'
import { parseDateInput } from './date-input.ts'
import { formatDateCell, formatIsoDate, readDateText } from './date-values.ts'

/**
 * An undefined day means that the text must be refused. The format decides only where the text
 * leaves a choice: 3/4 follows its column, while 03.04.2026 is read day first even under full, and
 * 2026-2-3 year first even under day-first.
 */
const cases: [typed: string, format: MultiTableDateFormat, day: string | undefined][] = [
  ['3/4', 'day-first', '2026-04-03'],
  ['3/4', 'full', '2026-03-04'],
  ['31/4/2026', 'day-first', undefined],
  ['03.04.2026', 'full', '2026-04-03'],
  ['3.4.', 'full', '2026-04-03'],
  ['2026.04.03', 'full', '2026-04-03'],
  ['2026-2-3', 'day-first', '2026-02-03'],
  ['2026-02-30', 'full', undefined],
  ['16/09/2026', 'iso', '2026-09-16'],
  ['9/16/26', 'full', '1926-09-16'],
  ['2026年9月16日', 'chinese', '2026-09-16'],
  ['March 5', 'full', '2026-03-05'],
  ['5th march', 'full', '2026-03-05'],
  ['Wednesday, September 16, 2027', 'full', '2027-09-16'],
  ['5 Mar 2024', 'day-first', '2024-03-05'],
  ['Feb 30', 'full', undefined],
  ['March', 'full', '2026-03-01'],
  ['3/4/2026 10:30', 'day-first', '2026-04-03'],
  ['1', 'full', undefined],
  ['2026', 'full', undefined],
  ['next week', 'full', undefined],
  ['marketing', 'full', undefined],
]

test.each(cases)('"%s" typed in a column of format %s is %s', (typed, format, day) => {
  // The year is passed in, so that 3/4 and March 5 fall into 2026 whatever the clock says.
  const date = parseDateInput(typed, format, 2026)
  expect(date && formatIsoDate(date)).toBe(day)
})

test('each format shows the sample day in its own spelling', () => {
  // The list follows the order of DATE_FORMATS, so a new or moved format changes it, too.
  expect(DATE_FORMATS.map(formatDateSample)).toEqual([
    'September 16, 2026',
    'Sep 16, 2026',
    '9/16/2026',
    '2026/09/16',
    '2026-09-16',
    '16/09/2026',
    '09/16',
    '2026年9月16日',
  ])
})

test('a cell is shown by the mode and the formats of its column', () => {
  const shown = (settings: Partial<MultiTableField>, text: string) =>
    formatDateCell(
      { id: 'due', name: 'Due', source: { kind: 'manual' }, type: 'date', ...settings },
      text,
    ).replace(/\s/g, ' ')
  expect(shown({}, '2026-03-01T09:30')).toBe('March 1, 2026')
  expect(shown({ dateMode: 'datetime', timeFormat: '12h' }, '2026-09-16T13:30')).toBe(
    'September 16, 2026 at 1:30 PM',
  )
  expect(shown({ dateFormat: 'iso', dateMode: 'datetime' }, '2026-09-16')).toBe('2026-09-16 00:00')
  expect(shown({ dateMode: 'time', timeFormat: '12h' }, '2026-09-16T00:05')).toBe('12:05 AM')
  // The instant is made from a local time but written in UTC. The cell has to turn it back, and
  // then shows 23:30 in whatever zone this runs.
  const instant = new Date(2026, 2, 1, 23, 30).toISOString()
  expect(shown({ role: 'created-time' }, instant)).toBe('March 1, 2026 at 23:30')
  expect(shown({}, 'soon')).toBe('')
})

test('a typed text keeps the time that the cell had, unless it names one', () => {
  const read = (text: string) => readDateText(text, 'datetime', 'full', '09:15')
  expect(read('9/16/2026')).toBe('2026-09-16T09:15')
  expect(read('September 16, 2026 at 1:30 PM')).toBe('2026-09-16T13:30')
  expect(read('2026-09-16T08:00')).toBe('2026-09-16T08:00')
  expect(read('2026-02-30T08:00')).toBe('')
  // 930 splits into 9 and 30, because two digits for the hour would leave a lone 0 for the
  // minutes. 24:00 and 13 pm are out of range and give an empty text.
  const times = ['1:05 pm', '9', '930', '14.30', '0130PM', '24:00', '13 pm'].map(text =>
    readDateText(text, 'time', 'full'),
  )
  expect(times).toEqual(['13:05', '09:00', '09:30', '14:30', '13:30', '', ''])
})
