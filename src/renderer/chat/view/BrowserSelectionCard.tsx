/*
 * Shows a text selected on a web page as a quote, with its source above and the element it came
 * from below. Whitespace is collapsed for measuring and for the short form, while the opened card
 * shows the text as it was selected. Only a quote over the limit makes the header a working
 * button.
 */
import { ChevronDownIcon } from 'lucide-react'
import { useState } from 'react'
import type { BrowserSelectionReference } from '../../../shared/conversation.ts'
import { BrandLogo } from '../../controls/brand-logo.tsx'
import { cn } from '../../controls/cn.ts'

const MAX_QUOTE_LENGTH = 220
const ROLE_LABELS: Record<string, string> = { button: '按钮', heading: '标题', link: '链接' }

/**
 * The first that isn't empty wins: page title, host, tab title, then 'Browser'. A location that
 * can't be parsed stands in for the host as it is; canParse is asked first because new URL would
 * throw. One without a host gives an empty string, which || passes over.
 */
function sourceOf({ pageLocation, pageTitle, tabTitle }: BrowserSelectionReference): string {
  const host = pageLocation && URL.canParse(pageLocation) ? new URL(pageLocation).host : pageLocation
  return pageTitle || host || tabTitle || 'Browser'
}

/** What the user had selected on a web page when he sent a message. */
export function BrowserSelectionCard({ selection }: { selection: BrowserSelectionReference }) {
  const [isOpen, setOpen] = useState(false)
  const { element, tabTitle, text } = selection
  const source = sourceOf(selection)
  // Spreading splits by code point and not by UTF-16 unit, so that the cut can't halve an emoji's
  // surrogate pair. With 220 the quote is shown whole; with 221 it is cut to 220 and gets an
  // ellipsis.
  const quote = [...text.replace(/\s+/g, ' ').trim()]
  const isLong = quote.length > MAX_QUOTE_LENGTH
  // A role without a label here is shown under its own name, and an element without a role by its
  // tag name.
  const role = element?.role ? (ROLE_LABELS[element.role] ?? element.role) : element?.tagName
  const footer = [tabTitle, role, element?.heading || element?.accessibleName].filter(Boolean)
  return (
    <section
      aria-label={`网页选区，来源 ${source}`}
      className="w-full max-w-sm rounded-lg border p-2.5 text-sm"
    >
      <button
        type="button"
        aria-expanded={isLong ? isOpen : undefined}
        className="focus-ring flex w-full items-center gap-1.5 rounded-sm text-muted-foreground text-xs"
        disabled={!isLong}
        onClick={() => setOpen(!isOpen)}
      >
        <BrandLogo className="size-3" />
        <span className="shrink-0">网页选区</span>
        <span className="truncate">{source}</span>
        {isLong && (
          <ChevronDownIcon aria-hidden className={cn('ml-auto size-3.5 shrink-0', isOpen && 'rotate-180')} />
        )}
      </button>
      <blockquote className="mt-1 select-text whitespace-pre-wrap" title={text}>
        {isOpen ? text : isLong ? `${quote.slice(0, MAX_QUOTE_LENGTH).join('')}…` : quote.join('')}
      </blockquote>
      {footer.length > 0 && (
        <p className="mt-1 truncate text-muted-foreground text-xs">{footer.join(' · ')}</p>
      )}
    </section>
  )
}
