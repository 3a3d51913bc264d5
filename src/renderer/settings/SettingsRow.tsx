import type { ComponentProps, ReactNode } from 'react'
import { cn } from '../controls/cn.ts'
import { Field, FieldContent, FieldDescription, FieldLabel } from '../controls/field.tsx'

/** A group of settings. Its rows are divided by thin lines, with none before the first. */
export const SETTINGS_CARD_CLASS =
  'gap-0 divide-y divide-border/60 rounded-xl border-0 bg-card p-0 shadow-none ring-1 ring-border/70'

export interface SettingsRowProps extends Omit<ComponentProps<typeof Field>, 'children' | 'orientation'> {
  /** The control. */
  children?: ReactNode
  /** The control's id, so that a click on the label reaches it. */
  controlId?: string
  description?: ReactNode
  label: ReactNode
}

/** One setting: what it is at the left, its control at the right. */
export function SettingsRow({
  children,
  className,
  controlId,
  description,
  label,
  ...props
}: SettingsRowProps) {
  return (
    <Field
      orientation="horizontal"
      className={cn('min-h-12 items-center! justify-between gap-6 px-4 py-2.5', className)}
      {...props}
    >
      <FieldContent>
        <FieldLabel htmlFor={controlId}>{label}</FieldLabel>
        {description && <FieldDescription>{description}</FieldDescription>}
      </FieldContent>
      {children}
    </Field>
  )
}
