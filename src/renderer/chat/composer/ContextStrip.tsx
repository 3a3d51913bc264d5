import { QuoteIcon, XIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '../../controls/button.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../../controls/popover.tsx'

export interface ContextChip {
  id: string
  icon: ReactNode
  label: string
  /** All of it, where the label is only its beginning. */
  title?: string
  onRemove: () => void
}

const INLINE_CHIPS = 2

/** What goes along with the message, above its text. */
export function ContextStrip({ chips }: { chips: readonly ContextChip[] }) {
  if (chips.length === 0) return null
  const more = chips.slice(INLINE_CHIPS)
  return (
    <div className="flex min-w-0 items-center gap-1 px-2 pt-2">
      {chips.slice(0, INLINE_CHIPS).map(chip => (
        <Chip key={chip.id} {...chip} />
      ))}
      {more.length > 0 && (
        <Popover>
          <PopoverTrigger asChild>
            <Button
              aria-label={`${more.length} more context items`}
              className="h-6 px-2 text-muted-foreground"
              size="sm"
              variant="outline"
            >
              +{more.length}
            </Button>
          </PopoverTrigger>
          <PopoverContent
            align="start"
            aria-label="More context items"
            className="flex w-auto max-w-72 flex-col items-start gap-1 p-2"
            side="top"
          >
            {more.map(chip => (
              <Chip key={chip.id} {...chip} />
            ))}
          </PopoverContent>
        </Popover>
      )}
    </div>
  )
}

function Chip({ icon, label, onRemove, title = label }: ContextChip) {
  return (
    <span
      className="flex h-6 min-w-0 max-w-60 items-center gap-1 rounded-md border bg-muted pl-1.5 text-xs [&>svg]:size-3.5 [&>svg]:shrink-0 [&>svg]:text-muted-foreground"
      title={title}
    >
      {icon}
      <span className="truncate">{label}</span>
      <Button aria-label={`Remove ${label}`} size="icon-xs" variant="ghost" onClick={onRemove}>
        <XIcon />
      </Button>
    </span>
  )
}

export function selectedTextChip(text: string): Pick<ContextChip, 'icon' | 'label' | 'title'> {
  return { icon: <QuoteIcon />, label: text.replace(/\s+/g, ' ').trim(), title: text }
}
