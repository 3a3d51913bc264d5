import type { Dialog } from 'radix-ui'
import type { ComponentProps, KeyboardEvent } from 'react'
import { cn } from './cn.ts'
import { useOverlayPlacement, usePortalContainer } from './portal-container.tsx'

type BoxDialogHandlers = Pick<ComponentProps<typeof Dialog.Content>, 'onInteractOutside' | 'onKeyDownCapture'>

/**
 * A dialog inside a box is one thing beside others: what lies around the box works on, by pointer and by keyboard. Only
 * a press inside of the box closes it. Over the whole window this changes nothing.
 */
export function useBoxDialog({ onInteractOutside }: BoxDialogHandlers): BoxDialogHandlers {
  const container = usePortalContainer()
  if (!container) return { onInteractOutside }
  return {
    onInteractOutside(event) {
      onInteractOutside?.(event)
      const { target, type } = event.detail.originalEvent
      if (type === 'focusin' || !container.contains(target as Node)) event.preventDefault()
    },
    onKeyDownCapture(event: KeyboardEvent) {
      // The kit would lead the focus round in a circle.
      if (event.key === 'Tab') event.stopPropagation()
    },
  }
}

/** Dims the box that a dialog opens in. The kit's own overlay takes pointer and scrolling from the whole window. */
export function BoxOverlay({ className, style, ...props }: ComponentProps<'div'>) {
  const placement = useOverlayPlacement()
  return (
    <div
      aria-hidden
      className={cn(
        placement.className,
        // The panel, behind it or in it, knows whether the dialog is open.
        'inset-0 z-50 animate-fade-in bg-scrim has-[+[data-state=closed]]:animate-fade-out has-[>[data-state=closed]]:animate-fade-out',
        className,
      )}
      style={{ ...placement.style, ...style }}
      {...props}
    />
  )
}
