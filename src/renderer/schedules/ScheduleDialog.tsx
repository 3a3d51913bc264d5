import { CalendarIcon, ChevronDownIcon } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { REASONING_EFFORT_OPTIONS } from '../agents/agent-choice.ts'
import { agentDirectory } from '../agents/agent-directory.ts'
import { useStoreValue } from '../base/value-store.ts'
import { Button } from '../controls/button.tsx'
import { Calendar } from '../controls/calendar.tsx'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../controls/collapsible.tsx'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../controls/dialog.tsx'
import { Input } from '../controls/input.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../controls/popover.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../controls/select.tsx'
import { Textarea } from '../controls/textarea.tsx'
import { WEEKDAY_NAMES } from '../tools/schedules/recurrence.ts'
import { CustomRecurrenceEditor } from './CustomRecurrenceEditor.tsx'
import { isoDate, isScheduledTaskDraftInvalid, type ScheduleDraft } from './schedule-draft.ts'
import { formatTime12h, SCHEDULED_TIME_OPTIONS } from './schedule-labels.ts'

const REPEATS = {
  once: 'Once',
  interval: 'Interval',
  daily: 'Daily',
  weekdays: 'Weekdays',
  weekly: 'Weekly',
  custom: 'Custom',
} as const

export interface ScheduleDialogProps {
  /** Without one it is closed. */
  draft: ScheduleDraft | undefined
  isEditing: boolean
  onChange: (draft: ScheduleDraft) => void
  onClose: () => void
  onSave: () => void
}

export function ScheduleDialog({ draft: given, isEditing, onChange, onClose, onSave }: ScheduleDialogProps) {
  // It stays as it was while it fades out.
  const [draft, setDraft] = useState(given)
  if (given && given !== draft) setDraft(given)
  return (
    <Dialog open={given !== undefined} onOpenChange={open => !open && onClose()}>
      {/* A click that misses the form doesn't throw away what was written in it. */}
      <DialogContent className="max-w-md" onInteractOutside={event => event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>{isEditing ? 'Edit scheduled task' : 'Schedule a task'}</DialogTitle>
          <DialogDescription className="sr-only">
            Set the instructions and recurrence for this task.
          </DialogDescription>
        </DialogHeader>
        {draft && (
          <form
            className="flex flex-col gap-3"
            onSubmit={event => {
              event.preventDefault()
              if (!isScheduledTaskDraftInvalid(draft)) onSave()
            }}
          >
            <Fields
              draft={draft}
              isEditing={isEditing}
              change={fields => onChange({ ...draft, ...fields })}
            />
            <DialogFooter>
              <Button variant="outline" onClick={onClose}>
                Cancel
              </Button>
              <Button disabled={isScheduledTaskDraftInvalid(draft)} type="submit">
                {isEditing ? 'Save' : 'Create'}
              </Button>
            </DialogFooter>
          </form>
        )}
      </DialogContent>
    </Dialog>
  )
}

export type ChangeDraft = (fields: Partial<ScheduleDraft>) => void

function Fields({
  change,
  draft,
  isEditing,
}: {
  change: ChangeDraft
  draft: ScheduleDraft
  isEditing: boolean
}) {
  const { customFrequency, customMonth, instructions, repeat, time, timezone, title, weekday } = draft
  const isPeriod = repeat === 'custom' && ['hourly', 'minutely'].includes(customFrequency ?? '')
  const times = SCHEDULED_TIME_OPTIONS.includes(time)
    ? SCHEDULED_TIME_OPTIONS
    : [...SCHEDULED_TIME_OPTIONS, time].sort()
  return (
    <>
      {isEditing && (
        <Input
          aria-label="Schedule name"
          autoFocus
          maxLength={120}
          placeholder="Schedule name (optional)"
          value={title}
          onChange={event => change({ title: event.target.value })}
        />
      )}
      <Textarea
        aria-label="Instructions"
        autoFocus={!isEditing}
        className="max-h-60 min-h-24"
        maxLength={20_000}
        placeholder="Instructions..."
        value={instructions}
        onChange={event => change({ instructions: event.target.value })}
      />
      <Choice
        label="Repeat"
        options={Object.entries(REPEATS)}
        value={repeat}
        onChange={value => change({ repeat: value as ScheduleDraft['repeat'] })}
      />
      {repeat === 'once' && <ScheduledDateField value={draft.date} onChange={date => change({ date })} />}
      {repeat === 'custom' && (
        <CustomRecurrenceEditor change={change} draft={{ ...draft, customMonth: customMonth ?? 1 }} />
      )}
      {repeat === 'interval' && <IntervalField change={change} draft={draft} />}
      {repeat !== 'interval' && !isPeriod && (
        <Choice
          hint={timezone.replaceAll('_', ' ')}
          label={repeat === 'custom' ? 'Start time' : 'Time'}
          options={times.map(option => [option, formatTime12h(option)])}
          value={time}
          onChange={value => change({ time: value })}
        />
      )}
      {repeat === 'weekly' && (
        <Choice
          label="Day"
          name="Day of week"
          options={WEEKDAY_NAMES.map((name, day) => [String(day), name])}
          value={String(weekday)}
          onChange={value => change({ weekday: Number(value) })}
        />
      )}
      <AdvancedFields change={change} draft={draft} />
    </>
  )
}

export function Row({ children, hint, label }: { children: ReactNode; hint?: string; label: string }) {
  return (
    <div className="flex min-h-7 items-center gap-2">
      <span className="w-20 shrink-0 text-muted-foreground">{label}</span>
      {children}
      {hint && <span className="truncate text-muted-foreground text-xs">{hint}</span>}
    </div>
  )
}

export function Choice({
  hint,
  label,
  name = label,
  onChange,
  options,
  value,
}: {
  hint?: string
  label: string
  name?: string
  onChange: (value: string) => void
  options: readonly (readonly [value: string, text: string])[]
  value: string
}) {
  return (
    <Row hint={hint} label={label}>
      <Select value={value} onValueChange={onChange}>
        <SelectTrigger aria-label={name} className="w-44">
          <SelectValue />
        </SelectTrigger>
        <SelectContent className="max-h-72">
          {options.map(([option, text]) => (
            <SelectItem key={option} value={option}>
              {text}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </Row>
  )
}

/** Whatever is typed can be corrected: only the whole draft is judged. */
export function NumberField({
  isInvalid,
  max,
  name,
  onChange,
  value,
}: {
  isInvalid?: boolean
  max: number
  name: string
  onChange: (value: number) => void
  value: number
}) {
  return (
    <Input
      aria-invalid={isInvalid}
      aria-label={name}
      className="w-20"
      max={max}
      min={1}
      type="number"
      value={value || ''}
      onChange={event => onChange(Number(event.target.value))}
    />
  )
}

function IntervalField({ change, draft }: { change: ChangeDraft; draft: ScheduleDraft }) {
  const { intervalMinutes, intervalUnit = intervalMinutes % 60 === 0 ? 'hours' : 'minutes' } = draft
  const factor = intervalUnit === 'hours' ? 60 : 1
  const count = intervalMinutes / factor
  return (
    <Row label="Every">
      <NumberField
        max={10_080 / factor}
        name="Every"
        value={count}
        onChange={number => change({ intervalMinutes: number * factor, intervalUnit })}
      />
      <Select
        value={intervalUnit}
        onValueChange={unit =>
          change({
            intervalMinutes: count * (unit === 'hours' ? 60 : 1),
            intervalUnit: unit as 'hours' | 'minutes',
          })
        }
      >
        <SelectTrigger aria-label="Interval unit" className="w-28">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value="minutes">minutes</SelectItem>
          <SelectItem value="hours">hours</SelectItem>
        </SelectContent>
      </Select>
    </Row>
  )
}

export function ScheduledDateField({
  onChange,
  value,
}: {
  onChange: (date: string) => void
  value: string | undefined
}) {
  const [isOpen, setOpen] = useState(false)
  const id = useId()
  const date = value && Date.parse(value) ? new Date(`${value}T00:00`) : undefined
  const shown = date ? value!.replaceAll('-', '/') : 'Select date'
  return (
    <Row label="Date">
      <Popover open={isOpen} onOpenChange={setOpen}>
        <PopoverTrigger asChild>
          <Button
            aria-label={`Date: ${shown}`}
            className="w-44 justify-start font-normal"
            id={id}
            variant="outline"
          >
            <CalendarIcon />
            {shown}
          </Button>
        </PopoverTrigger>
        <PopoverContent align="start" aria-label="Choose date" className="w-auto p-2">
          <Calendar
            mode="single"
            required
            autoFocus
            defaultMonth={date}
            labels={{ labelDayButton: isoDate }}
            selected={date}
            onSelect={chosen => {
              onChange(isoDate(chosen))
              setOpen(false)
            }}
          />
        </PopoverContent>
      </Popover>
    </Row>
  )
}

const DEFAULT_MODEL = 'default'

function AdvancedFields({ change, draft }: { change: ChangeDraft; draft: ScheduleDraft }) {
  const catalogs = useStoreValue(agentDirectory.snapshot, snapshot => snapshot.modelCatalogs)
  const models = catalogs.find(({ driverId }) => driverId === 'codex')?.models ?? []
  return (
    <Collapsible>
      <CollapsibleTrigger className="group focus-ring flex items-center gap-1 rounded-sm text-muted-foreground text-sm hover:text-foreground">
        <ChevronDownIcon className="-rotate-90 size-4 transition-transform group-data-[state=open]:rotate-0" />
        Advanced
      </CollapsibleTrigger>
      <CollapsibleContent className="flex flex-col gap-3 pt-3">
        <Choice
          label="Model"
          options={[
            [DEFAULT_MODEL, 'Default'],
            ...models.map(({ displayName, id }) => [id, displayName] as const),
          ]}
          value={draft.model || DEFAULT_MODEL}
          onChange={model => change({ model: model === DEFAULT_MODEL ? '' : model })}
        />
        <Choice
          label="Effort"
          options={REASONING_EFFORT_OPTIONS.map(({ id, label }) => [id, label])}
          value={draft.effort}
          onChange={effort => change({ effort: effort as ScheduleDraft['effort'] })}
        />
      </CollapsibleContent>
    </Collapsible>
  )
}
