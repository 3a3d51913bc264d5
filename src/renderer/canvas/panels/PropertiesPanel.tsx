/*
 * Supplies the shell of a properties panel and the pieces that go inside it: sections, captions,
 * grids, an empty state, number fields and icon buttons. The shell ties a panel to the canvas, by
 * telling which edge it covers and by handing focus back. The other pieces hold no state and
 * mostly pass their props on.
 */
import { XIcon } from 'lucide-react'
import type { ComponentProps, KeyboardEvent, ReactNode } from 'react'
import { useEditor } from 'tldraw'
import { Button } from '../../controls/button.tsx'
import { CanvasPanelHeader } from '../controls.tsx'
import { useCoveredEdge } from '../covered-edges.ts'
import { ValueScrubber, type ValueScrubberProps } from '../style/ValueScrubber.tsx'

/** What the panels at the right edge of a canvas are made of. */

export interface PanelProps {
  onClose: () => void
}

export function PropertiesPanel({
  children,
  closeLabel,
  label,
  onClose,
  title,
}: PanelProps & { children: ReactNode; closeLabel: string; label: string; title: string }) {
  const editor = useEditor()
  const ref = useCoveredEdge('right')
  // Escape returns the focus to the canvas and leaves the panel open. React also bubbles key
  // events out of portals, so the contains check ignores an Escape pressed in a popup that is
  // drawn elsewhere in the page.
  const leave = ({ currentTarget, key, target }: KeyboardEvent<HTMLElement>) => {
    if (key === 'Escape' && currentTarget.contains(target as Node)) editor.getContainer().focus()
  }
  return (
    <aside ref={ref} aria-label={label} className="canvas-properties" onKeyDown={leave}>
      <CanvasPanelHeader
        trailing={
          <Button aria-label={closeLabel} size="icon-sm" title={closeLabel} variant="ghost" onClick={onClose}>
            <XIcon aria-hidden />
          </Button>
        }
      >
        {title}
      </CanvasPanelHeader>
      <div className="canvas-properties__content">{children}</div>
    </aside>
  )
}

/**
 * The title serves twice, as the visible heading and as the name of the region.
 */
export function PanelSection({ children, title }: { children: ReactNode; title: string }) {
  return (
    <section aria-label={title} className="canvas-properties__section">
      <h3>{title}</h3>
      {children}
    </section>
  )
}

/** What several controls of a section are for. */
export function PanelCaption({ children }: { children: string }) {
  // Hidden from screen readers, so the controls beneath need labels that make sense without it.
  return (
    <span aria-hidden className="-mb-1 text-muted-foreground text-xs">
      {children}
    </span>
  )
}

/** Two beside each other. */
export function PanelGrid({ children }: { children: ReactNode }) {
  return <div className="grid grid-cols-2 gap-1.5">{children}</div>
}

/**
 * The status role lets a screen reader announce the text without taking the focus.
 */
export function PanelEmptyState({ detail, title }: { detail: string; title: string }) {
  return (
    <p role="status" className="p-4 text-center text-muted-foreground text-xs">
      <strong className="mb-1 block text-foreground text-sm">{title}</strong>
      {detail}
    </p>
  )
}

/** A button as its handle falls silent with the rest of a locked shape's fields. */
export function PanelNumber(props: ValueScrubberProps) {
  // The props come last, so a caller can still turn prefixAsButton off.
  return <ValueScrubber prefixAsButton {...props} />
}

/** A small button with a picture. */
export function PanelIconButton({
  active,
  label,
  tooltip = label,
  ...props
}: ComponentProps<typeof Button> & { active?: boolean; label: string; tooltip?: string }) {
  // Without `active` there is no aria-pressed and the button is a plain one; with false it is a
  // toggle that is off. As the remaining props are spread last, a className passed in replaces the
  // pressed style.
  return (
    <Button
      aria-label={label}
      aria-pressed={active}
      className="aria-pressed:bg-accent"
      size="icon-sm"
      title={tooltip}
      variant="ghost"
      {...props}
    />
  )
}
