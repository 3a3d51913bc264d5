/*
 * Draws an option of a choice field as a coloured chip, and a blank of the same minimum height
 * where a cell has none. The colour is not passed in: optionColorOf picks it from the field's
 * optionColors and the text, and the table below turns it into classes.
 */
import type { ReactNode } from 'react'
import {
  type MultiTableField,
  type MultiTableOptionColor,
  optionColorOf,
} from '../../../shared/multi-table/index.ts'
import { cn } from '../../controls/cn.ts'

/**
 * The Record type demands an entry for each colour, so a new one fails to compile until it has
 * classes here.
 */
const OPTION_COLOR_CLASSES: Readonly<Record<MultiTableOptionColor, string>> = {
  amber: 'bg-option-amber text-option-amber-text',
  blue: 'bg-option-blue text-option-blue-text',
  cyan: 'bg-option-cyan text-option-cyan-text',
  emerald: 'bg-option-emerald text-option-emerald-text',
  gray: 'bg-muted text-foreground',
  pink: 'bg-option-pink text-option-pink-text',
  rose: 'bg-option-rose text-option-rose-text',
}

export interface OptionChipProps {
  /** Follows the text, for example a button that takes the option away. */
  children?: ReactNode
  /**
   * Goes last into cn, after the chip's own classes.
   */
  className?: string
  field: Pick<MultiTableField, 'optionColors'>
  text: string
}

export function OptionChip({ children, className, field, text }: OptionChipProps) {
  return (
    <span
      className={cn(
        'inline-flex min-h-5 max-w-full items-center gap-1 rounded-md px-2 py-0.5 align-middle font-medium text-xs leading-4',
        OPTION_COLOR_CLASSES[optionColorOf(field, text)],
        className,
      )}
    >
      <span className="min-w-0 truncate">{text}</span>
      {children}
    </span>
  )
}

/** Keeps the height of a cell without options. */
export function NoOptionChip() {
  return (
    <span className="inline-block min-h-5 min-w-8 py-0.5 align-middle text-xs leading-4">{'\u00a0'}</span>
  )
}
