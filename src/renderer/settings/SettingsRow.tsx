import { type ComponentProps, type ReactNode, useId } from 'react'
import { Card } from '../controls/card.tsx'
import { cn } from '../controls/cn.ts'
import { Field, FieldContent, FieldDescription, FieldLabel } from '../controls/field.tsx'

/** Rows that are divided by thin lines, with none before the first. */
export const SETTINGS_LIST_CLASS = 'divide-y divide-border/60'

/** A group of settings. */
export const SETTINGS_CARD_CLASS = `gap-0 ${SETTINGS_LIST_CLASS} rounded-xl border-0 bg-card p-0 shadow-none ring-1 ring-border/70`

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

/** The title of a page of Settings, with what concerns the whole page beside it. */
export function SettingsHeader({ children, title }: { children?: ReactNode; title: string }) {
  return (
    <header className="mb-5 flex h-8 items-center justify-between gap-4">
      <h1 className="truncate font-semibold text-xl outline-none" tabIndex={-1}>
        {title}
      </h1>
      {children}
    </header>
  )
}

export interface SettingsSectionProps {
  /** The rows. */
  children: ReactNode
  /** What the card holds, for screen readers: the heading alone says less than the eye sees. */
  description?: string
  heading: string
  /** Where the page's title says it already. */
  isHeadingHidden?: boolean
  /** The card's own title, for screen readers, where the heading isn't it. */
  title?: string
}

/** A heading and its card of settings. */
export function SettingsSection({
  children,
  description,
  heading,
  isHeadingHidden = false,
  title = heading,
}: SettingsSectionProps) {
  const headingId = useId()
  return (
    <section aria-labelledby={headingId} className="mb-7">
      <h2 className={isHeadingHidden ? 'sr-only' : 'mb-2 font-medium'} id={headingId}>
        {heading}
      </h2>
      <Card className={SETTINGS_CARD_CLASS}>
        <div className="sr-only">
          {title !== heading && <p>{title}</p>}
          {description && <p>{description}</p>}
        </div>
        {children}
      </Card>
    </section>
  )
}
