/*
 * Draws a one-line header that opens to indented content. The open state belongs to the caller if
 * isOpen and onOpenChange are given, and to the component itself if they are left out.
 */
import { ChevronRightIcon, type LucideIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../../controls/collapsible.tsx'

export interface DisclosureProps {
  children: ReactNode
  icon?: LucideIcon
  isOpen?: boolean
  /** The whole text of the header, where it shows something else or is cut. */
  label?: string
  summary: ReactNode
  /**
   * Falls back to label only when undefined; an empty string is kept and so shows no tooltip.
   */
  title?: string
  onOpenChange?: (isOpen: boolean) => void
}

/** One quiet line of the transcript that opens to what is behind it. */
export function Disclosure({
  children,
  icon: Icon,
  label,
  summary,
  title = label,
  ...props
}: DisclosureProps) {
  const [isOpenByItself, setOpenByItself] = useState(false)
  // Each default applies by itself. With isOpen given but no onOpenChange, a click changes only
  // the inner state, which isn't read then, and the line stays as the caller set it.
  const { isOpen = isOpenByItself, onOpenChange = setOpenByItself } = props
  return (
    <Collapsible open={isOpen} onOpenChange={onOpenChange}>
      <CollapsibleTrigger
        className="focus-ring group/line flex h-6 max-w-full items-center gap-2 rounded-sm text-muted-foreground hover:text-foreground"
        aria-label={label}
        title={title}
      >
        {Icon && <Icon aria-hidden className="size-4 shrink-0 p-px" />}
        <span className="truncate">{summary}</span>
        <ChevronRightIcon
          aria-hidden
          className="size-3.5 shrink-0 opacity-0 transition-[rotate,opacity] group-hover/line:opacity-100 group-focus-visible/line:opacity-100 group-data-[state=open]/line:rotate-90 group-data-[state=open]/line:opacity-100"
        />
      </CollapsibleTrigger>
      <CollapsibleContent>
        <div className="ml-2 border-l pt-1 pb-1 pl-4">{children}</div>
      </CollapsibleContent>
    </Collapsible>
  )
}
