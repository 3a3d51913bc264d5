/*
 * Lets the user choose what a date field shows and in which formats. The settings belong to the
 * caller: each select answers a choice with a full copy in which one value differs, and the new
 * choice appears once the caller passes it back in. The mode decides which format selects are
 * drawn, so a plain date has no time format and a plain time no date format.
 */
import {
  DATE_FORMATS,
  type MultiTableDateFormat,
  type MultiTableDateMode,
  type MultiTableTimeFormat,
} from '../../../shared/multi-table/index.ts'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../controls/select.tsx'
import { formatDateSample, TIME_FORMAT_LABELS } from '../cells/date-formats.ts'

/**
 * All three are kept whatever the mode. Going from a date to a time and back finds the date format
 * as it was.
 */
export interface DateSettings {
  dateMode: MultiTableDateMode
  dateFormat: MultiTableDateFormat
  timeFormat: MultiTableTimeFormat
}

/**
 * The order here is the order in the list, and the type demands a label for each mode.
 */
const MODE_LABELS: Readonly<Record<MultiTableDateMode, string>> = {
  date: 'Date',
  datetime: 'Date and time',
  time: 'Time',
}

/** Not made before it is shown: each formatter takes a moment. */
const formatLabels = () =>
  Object.fromEntries(DATE_FORMATS.map(format => [format, formatDateSample(format)])) as Record<
    MultiTableDateFormat,
    string
  >

export interface DateFieldSettingsProps {
  settings: DateSettings
  /**
   * Gets the whole settings, not just the changed part, so the caller can put them in place of the
   * old ones.
   */
  onChange: (settings: DateSettings) => void
}

export function DateFieldSettings({ onChange, settings }: DateFieldSettingsProps) {
  const { dateFormat, dateMode, timeFormat } = settings
  return (
    <div className="flex flex-col gap-1">
      <span className="text-muted-foreground text-xs">Shows</span>
      <LabelSelect
        label="Date contents"
        labels={MODE_LABELS}
        value={dateMode}
        onChange={mode => onChange({ ...settings, dateMode: mode })}
      />
      {dateMode !== 'time' && (
        <LabelSelect
          label="Date format"
          labels={formatLabels()}
          value={dateFormat}
          onChange={format => onChange({ ...settings, dateFormat: format })}
        />
      )}
      {dateMode !== 'date' && (
        <LabelSelect
          label="Time format"
          labels={TIME_FORMAT_LABELS}
          value={timeFormat}
          onChange={format => onChange({ ...settings, timeFormat: format })}
        />
      )}
    </div>
  )
}

interface LabelSelectProps<Value extends string> {
  label: string
  /** In the order offered. */
  labels: Readonly<Record<Value, string>>
  value: Value
  onChange: (value: Value) => void
}

/**
 * A select whose choices are the keys of `labels`. The select reports a plain string, and the cast
 * to `Value` holds because the items offer nothing but those keys.
 */
function LabelSelect<Value extends string>({ label, labels, onChange, value }: LabelSelectProps<Value>) {
  return (
    <Select value={value} onValueChange={chosen => onChange(chosen as Value)}>
      <SelectTrigger aria-label={label} className="w-full">
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        {(Object.keys(labels) as Value[]).map(choice => (
          <SelectItem key={choice} value={choice}>
            {labels[choice]}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
