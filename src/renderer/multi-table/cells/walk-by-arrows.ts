import type { KeyboardEvent } from 'react'

/** Tab leaves the cell, so the arrows lead from one control of its popover to the next. */
export function walkByArrows(event: KeyboardEvent): void {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
  const controls = [
    ...event.currentTarget.querySelectorAll<HTMLElement>(
      'button:not(:disabled, [tabindex="-1"]), input:not([type="file"])',
    ),
  ]
  const place = controls.indexOf(document.activeElement as HTMLElement)
  const next = controls[place + (event.key === 'ArrowDown' ? 1 : -1)]
  if (!next) return
  event.preventDefault()
  next.focus()
}
