import type { ElicitationFormField } from '../../../shared/agent-tools/elicitation-form.ts'
import { Checkbox } from '../../controls/checkbox.tsx'
import { Field, FieldDescription, FieldLabel } from '../../controls/field.tsx'
import { Input } from '../../controls/input.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../controls/select.tsx'
import type { FormEntries } from './form-answer.ts'

const MAX_TEXT = 4096

export interface QuestionFieldProps {
  entry: FormEntries[string] | undefined
  field: ElicitationFormField
  id: string
  isRequired: boolean
  name: string
  /** Nothing: the field is empty again. */
  onChange: (entry: FormEntries[string] | undefined) => void
}

/** One field of an agent's form, with its name and what the agent says of it. */
export function QuestionField(props: QuestionFieldProps) {
  const { field, id, isRequired, name } = props
  const label = `${field.title ?? name}${isRequired ? ' *' : ''}`
  const isList = field.type === 'array'
  return (
    <Field role={isList ? 'group' : undefined} aria-labelledby={isList ? `${id}-label` : undefined}>
      <FieldLabel htmlFor={isList ? undefined : id} id={`${id}-label`}>
        {label}
      </FieldLabel>
      <Control {...props} />
      {field.description && (
        <FieldDescription className="whitespace-pre-line" id={`${id}-description`}>
          {field.description}
        </FieldDescription>
      )}
    </Field>
  )
}

function Control({ entry, field, id, isRequired, name, onChange }: QuestionFieldProps) {
  const common = {
    'aria-describedby': field.description ? `${id}-description` : undefined,
    'aria-required': isRequired,
    id,
    name,
  }
  const text = typeof entry === 'string' ? entry : undefined
  if (field.type === 'boolean') {
    const options = [
      { label: 'Yes', value: 'true' },
      { label: 'No', value: 'false' },
    ]
    return <Choice {...common} options={options} value={text} onChange={onChange} />
  }
  if (field.type === 'array') {
    const chosen = Array.isArray(entry) ? entry : []
    return <Choices chosen={chosen} id={id} values={field.items.enum} onChange={onChange} />
  }
  if (field.type === 'string' && field.enum) {
    const options = field.enum.map((value, index) => ({ label: field.enumNames?.[index] || value, value }))
    return <Choice {...common} options={options} value={text} onChange={onChange} />
  }
  if (field.type === 'string') {
    return (
      <Input
        {...common}
        maxLength={field.maxLength ?? MAX_TEXT}
        minLength={field.minLength}
        value={text ?? ''}
        onChange={event => onChange(event.target.value || undefined)}
      />
    )
  }
  return (
    <Input
      {...common}
      // Uncontrolled: a number that is only half typed has no value to give back.
      defaultValue={text}
      max={field.maximum}
      min={field.minimum}
      step={field.type === 'integer' ? 1 : 'any'}
      type="number"
      onChange={({ target }) => onChange(target.validity.badInput ? 'unreadable' : target.value || undefined)}
    />
  )
}

const NOTHING = 'none'

interface ChoiceProps {
  'aria-describedby': string | undefined
  'aria-required': boolean
  id: string
  name: string
  onChange: QuestionFieldProps['onChange']
  options: readonly { label: string; value: string }[]
  value: string | undefined
}

/** By their places, because a value can be any text, also none. */
function Choice({ name, onChange, options, value, ...trigger }: ChoiceProps) {
  const index = options.findIndex(option => option.value === value)
  return (
    <Select
      name={name}
      value={index === -1 ? NOTHING : String(index)}
      onValueChange={chosen => onChange(chosen === NOTHING ? undefined : options[Number(chosen)]?.value)}
    >
      <SelectTrigger className="w-full" {...trigger}>
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        <SelectItem value={NOTHING}>Select…</SelectItem>
        {options.map(({ label }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the options never change, and two may read the same
          <SelectItem key={place} value={String(place)}>
            {label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}

interface ChoicesProps {
  chosen: readonly string[]
  id: string
  onChange: QuestionFieldProps['onChange']
  values: readonly string[]
}

function Choices({ chosen, id, onChange, values }: ChoicesProps) {
  return (
    <div className="flex max-h-40 flex-col overflow-y-auto rounded-md border border-input p-1">
      {[...new Set(values)].map((value, index) => (
        <label
          key={value}
          className="flex min-h-7 items-center gap-2 rounded-sm px-1.5 hover:bg-accent"
          htmlFor={`${id}-${index}`}
        >
          <Checkbox
            checked={chosen.includes(value)}
            id={`${id}-${index}`}
            onCheckedChange={isChecked =>
              onChange(isChecked ? [...chosen, value] : chosen.filter(one => one !== value))
            }
          />
          <span className="min-w-0 break-words">{value}</span>
        </label>
      ))}
    </div>
  )
}
