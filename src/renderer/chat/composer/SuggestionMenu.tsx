import { CheckIcon } from 'lucide-react'
import { type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { menuItemClass, menuLabelClass } from '../../controls/menu-look.ts'
import { PopoverContent } from '../../controls/popover.tsx'

export interface Suggestion {
  id: string
  icon: ReactNode
  label: string
  detail?: string
  /** It goes along with the message already. */
  isAdded?: boolean
}

export interface SuggestionMenuProps {
  id: string
  title: string
  suggestions: readonly Suggestion[]
  /** What stands in the place of suggestions. */
  emptyText: string
  activeIndex: number
  /** What the menu belongs to: a click there doesn't close it. */
  box: RefObject<HTMLElement | null>
  onActivate: (index: number) => void
  onPick: (suggestion: Suggestion) => void
}

export const suggestionId = (menuId: string, index: number) => `${menuId}-${index}`

/** Offers what fits the text in the message box, which keeps the keyboard. */
export function SuggestionMenu({
  activeIndex,
  box,
  emptyText,
  id,
  onActivate,
  onPick,
  suggestions,
  title,
}: SuggestionMenuProps) {
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    list.current?.querySelector(`#${CSS.escape(suggestionId(id, activeIndex))}`)?.scrollIntoView({
      block: 'nearest',
    })
  }, [activeIndex, id])
  return (
    <PopoverContent
      align="start"
      aria-label={title}
      className="flex max-h-[min(22rem,var(--radix-popover-content-available-height))] w-(--radix-popover-trigger-width) flex-col overflow-hidden rounded-2xl p-1.5 text-xs"
      side="top"
      sideOffset={8}
      onCloseAutoFocus={event => event.preventDefault()}
      onInteractOutside={event => {
        if (box.current?.contains(event.target as Node)) event.preventDefault()
      }}
      // The text goes on being written.
      onMouseDown={event => event.preventDefault()}
      onOpenAutoFocus={event => event.preventDefault()}
    >
      <div className={menuLabelClass}>{title}</div>
      <div ref={list} aria-label={title} className="min-h-0 overflow-y-auto" id={id} role="listbox">
        {suggestions.map((suggestion, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the text field takes the keys
          // biome-ignore lint/a11y/useFocusableInteractive: the text field keeps the focus
          <div
            key={suggestion.id}
            aria-selected={index === activeIndex}
            className={menuItemClass}
            data-highlighted={index === activeIndex || undefined}
            id={suggestionId(id, index)}
            role="option"
            title={suggestion.detail}
            onClick={() => onPick(suggestion)}
            onPointerMove={() => index !== activeIndex && onActivate(index)}
          >
            {suggestion.icon}
            <span className="max-w-[60%] shrink-0 truncate">{suggestion.label}</span>
            <span className="min-w-0 flex-1 truncate font-normal text-muted-foreground">
              {suggestion.detail}
            </span>
            {suggestion.isAdded && <CheckIcon aria-label="Added" />}
          </div>
        ))}
        {suggestions.length === 0 && <p className="px-2 py-1 text-muted-foreground">{emptyText}</p>}
      </div>
    </PopoverContent>
  )
}
