import { ChevronDownIcon } from 'lucide-react'
import { Button } from '../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { FREQUENCY_UNITS, MONTH_NAMES, WEEKDAY_NAMES } from '../tools/schedules/recurrence.ts'
import { type ChangeDraft, Choice, NumberField, Row } from './ScheduleDialog.tsx'
import type { ScheduleDraft } from './schedule-draft.ts'

type Frequency = NonNullable<ScheduleDraft['customFrequency']>

const FREQUENCIES: readonly (readonly [Frequency, string])[] = [
  ['hourly', 'Hourly'],
  ['daily', 'Daily'],
  ['weekly', 'Weekly'],
  ['monthly', 'Monthly'],
  ['yearly', 'Yearly'],
]
const MONDAY_FIRST = [1, 2, 3, 4, 5, 6, 0]
const MONTH_DAYS = Array.from({ length: 31 }, (_, day) => [String(day + 1), `Day ${day + 1}`] as const)

export function CustomRecurrenceEditor({ change, draft }: { change: ChangeDraft; draft: ScheduleDraft }) {
  const { customFrequency = 'weekly', customInterval = 1, customMonth = 1, customMonthDay = 1 } = draft
  // Older ones may count minutes; new ones are made as an interval.
  const frequencies =
    customFrequency === 'minutely' ? [['minutely', 'Minutes'] as const, ...FREQUENCIES] : FREQUENCIES
  return (
    <>
      <Choice
        label="Repeats"
        options={frequencies}
        value={customFrequency}
        onChange={value => change({ customFrequency: value as Frequency })}
      />
      <Row hint={FREQUENCY_UNITS[customFrequency] + (customInterval === 1 ? '' : 's')} label="Every">
        <NumberField
          isInvalid={!Number.isInteger(customInterval) || customInterval < 1 || customInterval > 99}
          max={99}
          name="Every"
          value={customInterval}
          onChange={value => change({ customInterval: value })}
        />
      </Row>
      {customFrequency === 'weekly' && <WeekdaysField change={change} days={draft.customWeekdays} />}
      {customFrequency === 'yearly' && (
        <Choice
          label="Month"
          options={MONTH_NAMES.map((name, month) => [String(month + 1), name])}
          value={String(customMonth)}
          onChange={value => change({ customMonth: Number(value) })}
        />
      )}
      {(customFrequency === 'monthly' || customFrequency === 'yearly') && (
        <Choice
          label="On"
          name="Day of month"
          options={MONTH_DAYS}
          value={String(customMonthDay)}
          onChange={value => change({ customMonthDay: Number(value) })}
        />
      )}
    </>
  )
}

function WeekdaysField({ change, days }: { change: ChangeDraft; days: readonly number[] }) {
  const chosen = days.map(day => WEEKDAY_NAMES[day]).join(', ')
  return (
    <Row label="On">
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            aria-label={`On: ${chosen}`}
            className="min-w-44 max-w-64 justify-between px-2 font-normal"
            variant="outline"
          >
            <span className="truncate">{chosen}</span>
            <ChevronDownIcon className="size-3.5 text-muted-foreground" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent>
          {MONDAY_FIRST.map(day => (
            <DropdownMenuCheckboxItem
              key={day}
              checked={days.includes(day)}
              disabled={days.length === 1 && days.includes(day)}
              onCheckedChange={checked =>
                change({
                  customWeekdays: MONDAY_FIRST.filter(other =>
                    other === day ? checked : days.includes(other),
                  ),
                })
              }
              onSelect={event => event.preventDefault()}
            >
              {WEEKDAY_NAMES[day]}
            </DropdownMenuCheckboxItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
    </Row>
  )
}
