import type { ComponentProps, PointerEvent, ReactNode, SyntheticEvent } from 'react'
import { useEditor } from 'tldraw'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'

/** Small controls that the canvas's bars and panels share. */

export interface FloatingToolbarButtonProps extends Omit<ComponentProps<'button'>, 'title'> {
  active?: boolean
  /** The accessible name. */
  label: string
  tooltip?: string
}

/** A button of a bar over the canvas. The canvas never hears of a press on it. */
export function FloatingToolbarButton({
  active = false,
  children,
  className,
  label,
  onClick,
  onPointerDown,
  onPointerUp,
  tooltip = label,
  ...props
}: FloatingToolbarButtonProps) {
  const editor = useEditor()
  const consumed =
    <Event extends SyntheticEvent>(handle?: (event: Event) => void) =>
    (event: Event) => {
      handle?.(event)
      // The page still hears of it: a press closes the menus that are open elsewhere.
      editor.markEventAsHandled(event)
    }
  return (
    <Button
      aria-label={label}
      aria-pressed={active || undefined}
      className={cn(
        'canvas-shape-floating-toolbar__button size-8 text-muted-foreground aria-pressed:bg-accent',
        className,
      )}
      size="icon"
      title={tooltip}
      variant="ghost"
      onClick={consumed(onClick)}
      onPointerDown={consumed<PointerEvent<HTMLButtonElement>>(onPointerDown)}
      onPointerUp={consumed<PointerEvent<HTMLButtonElement>>(onPointerUp)}
      {...props}
    >
      {children}
    </Button>
  )
}

export function CanvasPanelHeader({ children, trailing }: { children: ReactNode; trailing?: ReactNode }) {
  return (
    <header className="flex h-12 shrink-0 items-center justify-between px-3 font-medium text-sm">
      {children}
      {trailing}
    </header>
  )
}

/** One of a few values, all in view. */
export function CanvasPanelSegmented<Id extends string>({
  label,
  onValueChange,
  options,
  value,
}: {
  label: string
  onValueChange: (id: Id) => void
  options: readonly { id: Id; label: string }[]
  value: Id
}) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings looks and rules of a form along
    <div role="group" aria-label={label} className="flex gap-0.5 rounded-md bg-muted p-0.5">
      {options.map(option => (
        <Button
          key={option.id}
          aria-pressed={option.id === value}
          className="flex-1 text-muted-foreground aria-pressed:bg-background aria-pressed:text-foreground aria-pressed:shadow-raised"
          size="sm"
          variant="ghost"
          onClick={() => onValueChange(option.id)}
        >
          {option.label}
        </Button>
      ))}
    </div>
  )
}
