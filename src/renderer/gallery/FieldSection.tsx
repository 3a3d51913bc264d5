import { SearchIcon, XIcon } from 'lucide-react'
import { useForm } from 'react-hook-form'
import { Button } from '../controls/button.tsx'
import { Calendar } from '../controls/calendar.tsx'
import { Checkbox } from '../controls/checkbox.tsx'
import { DatePicker } from '../controls/date-picker.tsx'
import {
  Field,
  FieldContent,
  FieldDescription,
  FieldError,
  FieldGroup,
  FieldLabel,
  FieldLegend,
  FieldSeparator,
  FieldSet,
} from '../controls/field.tsx'
import {
  Form,
  FormControl,
  FormDescription,
  FormField,
  FormItem,
  FormLabel,
  FormMessage,
} from '../controls/form.tsx'
import { Input } from '../controls/input.tsx'
import { InputGroup, InputGroupAddon, InputGroupButton } from '../controls/input-group.tsx'
import { Label } from '../controls/label.tsx'
import { RadioGroup, RadioGroupItem } from '../controls/radio-group.tsx'
import {
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
  SelectTrigger,
  SelectValue,
} from '../controls/select.tsx'
import { Slider } from '../controls/slider.tsx'
import { Switch } from '../controls/switch.tsx'
import { Textarea } from '../controls/textarea.tsx'
import { Preview, Row, Section } from './Section.tsx'

function EmailForm() {
  const form = useForm({ defaultValues: { email: '' } })
  return (
    <Form {...form}>
      <form className="flex w-72 flex-col items-start gap-3" onSubmit={form.handleSubmit(() => {})}>
        <FormField
          control={form.control}
          name="email"
          rules={{ required: 'Enter an e-mail address.' }}
          render={({ field }) => (
            <FormItem>
              <FormLabel>Notification email</FormLabel>
              <FormControl>
                <Input placeholder="ada@example.com" {...field} />
              </FormControl>
              <FormDescription>We only use this for updates.</FormDescription>
              <FormMessage />
            </FormItem>
          )}
        />
        <Button type="submit">Save preferences</Button>
      </form>
    </Form>
  )
}

export function FieldSection() {
  return (
    <Section title="Fields">
      <Row name="Input">
        <Input className="w-44" aria-label="Empty" placeholder="Project name" />
        <Input className="w-44" aria-label="Filled" defaultValue="Quarterly review" />
        <Input className="w-44" aria-label="Invalid" aria-invalid defaultValue="a/b" />
        <Input className="w-44" aria-label="Disabled" disabled defaultValue="Not available" />
      </Row>
      <Row name="beside a button">
        <Input className="w-44" aria-label="Name" defaultValue="Same height" />
        <Select defaultValue="compact">
          <SelectTrigger aria-label="Density">
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            <SelectGroup>
              <SelectLabel>Density</SelectLabel>
              <SelectItem value="compact">Compact</SelectItem>
              <SelectItem value="comfortable">Comfortable</SelectItem>
              <SelectItem value="spacious" disabled>
                Spacious
              </SelectItem>
            </SelectGroup>
          </SelectContent>
        </Select>
        <Button variant="outline">Browse</Button>
        <Button>Create</Button>
        <Checkbox aria-label="Remember" />
        <Switch aria-label="Sync" />
        <span>Text on the same line</span>
      </Row>
      <Row name="Select">
        <Select>
          <SelectTrigger className="w-44" aria-label="Placeholder">
            <SelectValue placeholder="Choose density" />
          </SelectTrigger>
          <SelectContent>
            <SelectItem value="compact">Compact</SelectItem>
          </SelectContent>
        </Select>
        <Select disabled defaultValue="compact">
          <SelectTrigger className="w-44" aria-label="Disabled select">
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            <SelectItem value="compact">Compact</SelectItem>
          </SelectContent>
        </Select>
        <DatePicker className="w-44" />
      </Row>
      <Row name="Input group">
        <InputGroup className="w-60">
          <InputGroupAddon>
            <SearchIcon />
          </InputGroupAddon>
          <Input aria-label="Search" placeholder="Search files" />
          <InputGroupAddon align="inline-end">
            <InputGroupButton size="icon-xs" aria-label="Clear">
              <XIcon />
            </InputGroupButton>
          </InputGroupAddon>
        </InputGroup>
        <InputGroup className="w-60">
          <Input aria-label="Width" defaultValue="1400" />
          <InputGroupAddon align="inline-end" className="pr-2">
            px
          </InputGroupAddon>
        </InputGroup>
      </Row>
      <Row name="Textarea">
        <Textarea className="w-72" aria-label="Note" placeholder="Write a short note…" />
        <Textarea
          className="w-72"
          aria-label="Disabled note"
          disabled
          defaultValue="This note can't be changed."
        />
      </Row>
      <Row name="Checkbox">
        <Label>
          <Checkbox /> Off
        </Label>
        <Label>
          <Checkbox defaultChecked /> On
        </Label>
        <Label>
          <Checkbox checked="indeterminate" /> Some
        </Label>
        <Label data-disabled="true">
          <Checkbox disabled defaultChecked /> Disabled
        </Label>
      </Row>
      <Row name="Radio group">
        <RadioGroup defaultValue="comfortable" aria-label="Density" className="flex gap-4">
          {['default', 'comfortable', 'compact'].map(value => (
            <Label key={value}>
              <RadioGroupItem value={value} /> {value}
            </Label>
          ))}
        </RadioGroup>
      </Row>
      <Row name="Switch">
        <Switch aria-label="Off" />
        <Switch aria-label="On" defaultChecked />
        <Switch aria-label="Disabled off" disabled />
        <Switch aria-label="Disabled on" disabled defaultChecked />
      </Row>
      <Row name="Slider">
        <Slider className="w-48" aria-label="Volume" defaultValue={[42]} />
        <Slider className="w-48" aria-label="Range" defaultValue={[20, 70]} />
        <Slider className="w-48" aria-label="Disabled volume" disabled defaultValue={[42]} />
      </Row>
      <Row name="Input OTP">
        <Preview name="input-otp" />
      </Row>
      <Row name="Field">
        <FieldSet className="w-72">
          <FieldLegend>Workspace</FieldLegend>
          <FieldGroup>
            <Field>
              <FieldLabel htmlFor="gallery-name">Name</FieldLabel>
              <Input
                id="gallery-name"
                aria-invalid
                aria-describedby="gallery-name-error"
                defaultValue="a/b"
              />
              <FieldError id="gallery-name-error">A name can't hold a slash.</FieldError>
            </Field>
            <FieldSeparator>or</FieldSeparator>
            <Field orientation="horizontal">
              <FieldContent>
                <FieldLabel htmlFor="gallery-sync">Sync</FieldLabel>
                <FieldDescription>Keep a copy of this folder up to date.</FieldDescription>
              </FieldContent>
              <Switch id="gallery-sync" />
            </Field>
          </FieldGroup>
        </FieldSet>
        <EmailForm />
      </Row>
      <Row name="Calendar">
        <Calendar mode="single" defaultMonth={new Date(2026, 5, 1)} selected={new Date(2026, 5, 17)} />
        <Calendar
          mode="range"
          defaultMonth={new Date(2026, 5, 1)}
          selected={{ from: new Date(2026, 5, 9), to: new Date(2026, 5, 18) }}
          disabled={{ before: new Date(2026, 5, 5) }}
        />
      </Row>
    </Section>
  )
}
