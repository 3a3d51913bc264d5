import type { ComponentProps } from 'react'
import { useForm } from 'react-hook-form'
import { Button } from '../../controls/button.tsx'
import { Checkbox } from '../../controls/checkbox.tsx'
import {
  Form,
  FormControl,
  FormDescription,
  FormField,
  FormItem,
  FormLabel,
  FormMessage,
} from '../../controls/form.tsx'
import { Input } from '../../controls/input.tsx'
import { InputOTP, InputOTPGroup, InputOTPSeparator, InputOTPSlot } from '../../controls/input-otp.tsx'
import { Label } from '../../controls/label.tsx'
import { RadioGroup, RadioGroupItem } from '../../controls/radio-group.tsx'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../controls/select.tsx'
import { Textarea } from '../../controls/textarea.tsx'
import type { PreviewTable } from './preview-table.ts'

function CheckboxPreview() {
  return (
    <div className="flex flex-col gap-1">
      <Label>
        <Checkbox aria-describedby="registry-checkbox-description" defaultChecked id="registry-checkbox" />
        Enable registry sync
      </Label>
      <p id="registry-checkbox-description" className="pl-6 text-muted-foreground">
        Keep local components aligned with the registry.
      </p>
    </div>
  )
}

function FormPreview() {
  const form = useForm({ defaultValues: { email: '' } })
  return (
    <Form {...form}>
      <form className="flex w-80 flex-col items-start gap-4" onSubmit={form.handleSubmit(() => undefined)}>
        <FormField
          control={form.control}
          name="email"
          render={({ field }) => (
            <FormItem>
              <FormLabel>Notification email</FormLabel>
              <FormControl>
                <Input autoComplete="off" placeholder="ada@example.com" {...field} />
              </FormControl>
              <FormDescription>We only use this for registry updates.</FormDescription>
              <FormMessage />
            </FormItem>
          )}
        />
        <Button type="submit">Save preferences</Button>
      </form>
    </Form>
  )
}

function CodePreview() {
  return (
    <InputOTP aria-label="Verification code" maxLength={6}>
      <InputOTPGroup>
        <InputOTPSlot index={0} />
        <InputOTPSlot index={1} />
        <InputOTPSlot index={2} />
      </InputOTPGroup>
      <InputOTPSeparator />
      <InputOTPGroup>
        <InputOTPSlot index={3} />
        <InputOTPSlot index={4} />
        <InputOTPSlot index={5} />
      </InputOTPGroup>
    </InputOTP>
  )
}

/** The field lies in its label: another design system may show one with the same id. */
export function NamedField({ label, ...props }: ComponentProps<'input'> & { label: string }) {
  return (
    <Label className="w-72 max-w-full flex-col items-start">
      {label}
      <Input autoComplete="off" className="font-normal" {...props} />
    </Label>
  )
}

const DENSITIES = [
  ['compact', 'Compact'],
  ['comfortable', 'Comfortable'],
  ['spacious', 'Spacious'],
] as const

const SPACINGS = [
  ['default', 'Default'],
  ['comfortable', 'Comfortable'],
  ['compact', 'Compact'],
] as const

/** Entries that take something from the user, in place. */
export const INPUT_PREVIEWS: PreviewTable = {
  checkbox: CheckboxPreview,

  form: FormPreview,

  input: () => <NamedField id="registry-input" label="Project name" placeholder="Pelmarix OS" />,

  'input-otp': CodePreview,

  label: () => <NamedField id="registry-label-input" label="Workspace name" placeholder="Pelmarix OS" />,

  'radio-group': () => (
    <RadioGroup aria-label="Density" defaultValue="comfortable">
      {SPACINGS.map(([value, label]) => (
        <Label key={value}>
          <RadioGroupItem id={`registry-radio-${value}`} value={value} />
          {label}
        </Label>
      ))}
    </RadioGroup>
  ),

  select: () => (
    <Select defaultValue="comfortable">
      <SelectTrigger aria-label="Density" className="w-full max-w-xs">
        <SelectValue placeholder="Choose density" />
      </SelectTrigger>
      <SelectContent>
        {DENSITIES.map(([value, label]) => (
          <SelectItem key={value} value={value}>
            {label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  ),

  textarea: () => <Textarea aria-label="Note" className="w-80" placeholder="Write a short note…" />,
}
