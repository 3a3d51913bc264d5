/*
 * Draws a small pill with an icon and a label that can be made clickable, removable or both. The
 * open and remove objects each bring their own accessible label and handler. Their two buttons are
 * siblings inside the outer span, since a button mustn't contain another.
 */
import { XIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'

/**
 * Further span attributes pass through to the outer element, as data-agent-attachment-kind does.
 */
export interface ChipProps extends ComponentProps<'span'> {
  icon: ReactNode
  /**
   * Cut off when it is too long for the chip; it is the tooltip as well, unless title is given.
   */
  label: string
  /** Makes the chip a button. */
  open?: { label: string; onOpen: () => void }
  /**
   * Its button is transparent until the chip is hovered or the button has the focus, so keyboard
   * users get to see it, too.
   */
  remove?: { label: string; onRemove: () => void }
}

/** One thing that goes along with a message. Its button lies over the end of the label, which needs the room. */
export function Chip({ className, icon, label, open, remove, title = label, ...props }: ChipProps) {
  const content = (
    <>
      {icon}
      <span className="truncate">{label}</span>
    </>
  )
  // min-w-0 lets the content shrink below the width of its text; without it the label wouldn't
  // truncate.
  const contentClass = 'flex h-full min-w-0 items-center gap-1.5 px-2'
  return (
    <span
      className={cn(
        'group/chip relative flex h-7 min-w-0 max-w-36 shrink-0 items-center overflow-hidden rounded-md border bg-background text-xs',
        '[&_svg]:size-4 [&_svg]:shrink-0 [&_svg:not([class*=text-])]:text-muted-foreground',
        className,
      )}
      title={title}
      {...props}
    >
      {open ? (
        <button
          aria-label={open.label}
          className={cn(contentClass, 'focus-ring-inset rounded-md hover:bg-accent')}
          type="button"
          onClick={open.onOpen}
        >
          {content}
        </button>
      ) : (
        <span className={contentClass}>{content}</span>
      )}
      {remove && (
        <span className="absolute inset-y-0 right-0 flex items-center bg-[linear-gradient(to_right,transparent,var(--background)_40%)] pr-1 pl-5 opacity-0 transition-opacity duration-100 focus-within:opacity-100 group-hover/chip:opacity-100">
          <Button aria-label={remove.label} size="icon-xs" variant="ghost" onClick={remove.onRemove}>
            <XIcon />
          </Button>
        </span>
      )}
    </span>
  )
}
