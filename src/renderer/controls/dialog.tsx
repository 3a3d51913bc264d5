/*
 * Builds the app's dialog on Radix, for use over the whole page or inside a box that supplies a
 * portal container. Dialog, DialogOverlay and DialogContent read that surrounding context on their
 * own, so a caller composes them the same way in both places. DialogContent brings its own portal,
 * overlay and close button. The overlay and box classes are exported, and the drawer reuses the
 * overlay's.
 */
import { XIcon } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { BoxOverlay, useBoxDialog } from './box-dialog.tsx'
import { Button } from './button.tsx'
import { cn } from './cn.ts'
import {
  type PortalTarget,
  useOverlayPlacement,
  usePortalContainer,
  usePortalTarget,
} from './portal-container.tsx'
import { useFocusReturn } from './use-focus-return.ts'

/**
 * Inside a box the dialog is never modal, whatever the caller asks for: modal is taken out of the
 * props, so the later spread can't bring it back. A modal Radix dialog would shut off the page
 * around the box as well.
 */
export function Dialog({ modal, ...props }: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root modal={usePortalContainer() ? false : modal} {...props} />
}

export function DialogTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="dialog-trigger" {...props} />
}

export function DialogClose(props: ComponentProps<typeof Primitive.Close>) {
  return <Primitive.Close data-slot="dialog-close" {...props} />
}

export function DialogPortal({ container, ...props }: ComponentProps<typeof Primitive.Portal>) {
  return <Primitive.Portal container={usePortalTarget(container)} {...props} />
}

/**
 * Carries no position of its own. Whoever uses it puts the class from useOverlayPlacement beside
 * it, since inset-0 has no effect on a statically placed element.
 */
export const overlayClass =
  'inset-0 z-50 bg-scrim data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in'

/** Centred by its margins, so that text stays on whole pixels and the box can't outgrow what it covers. */
export const dialogBoxClass = cn(
  'inset-0 z-50 m-auto flex h-fit max-h-[calc(100%-2rem)] w-[calc(100%-2rem)] max-w-md flex-col gap-4 p-5',
  'overflow-y-auto rounded-xl border bg-popover text-popover-foreground text-sm shadow-floating',
  'outline-none data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in',
)

/**
 * Radix draws its overlay only for a modal dialog, and Dialog turns modal off inside a box, so
 * BoxOverlay stands in there. The placement hook is called before the early return to keep the
 * order of hooks the same on every render.
 */
export function DialogOverlay({ className, style, ...props }: ComponentProps<typeof Primitive.Overlay>) {
  const placement = useOverlayPlacement()
  if (usePortalContainer()) {
    return <BoxOverlay data-slot="dialog-overlay" className={className} style={style} {...props} />
  }
  return (
    <Primitive.Overlay
      data-slot="dialog-overlay"
      className={cn(placement.className, overlayClass, className)}
      style={{ ...placement.style, ...style }}
      {...props}
    />
  )
}

export interface DialogContentProps extends ComponentProps<typeof Primitive.Content> {
  /** Where the dialog attaches, instead of the box around it or the page. */
  container?: PortalTarget
  showCloseButton?: boolean
  /** Off where the dialog fills a window of its own. */
  showOverlay?: boolean
  children?: ReactNode
}

/**
 * Both hooks are given the caller's props and their results are spread after them, so a handler
 * that a hook returns takes the place of the caller's. Moving {...props} further down would undo
 * that. The container prop only changes where the dialog attaches; whether it behaves as boxed
 * still depends on the surrounding context.
 */
export function DialogContent({
  children,
  className,
  container,
  showCloseButton = true,
  showOverlay = true,
  style,
  ...props
}: DialogContentProps) {
  const placement = useOverlayPlacement()
  const focusReturn = useFocusReturn(props)
  const boxDialog = useBoxDialog(props)
  return (
    <DialogPortal container={container}>
      {showOverlay && <DialogOverlay />}
      <Primitive.Content
        data-slot="dialog-content"
        className={cn(placement.className, dialogBoxClass, className)}
        style={{ ...placement.style, ...style }}
        {...props}
        {...boxDialog}
        {...focusReturn}
      >
        {children}
        {showCloseButton && (
          <Primitive.Close asChild>
            <Button variant="ghost" size="icon-sm" aria-label="Close" className="absolute top-3 right-3">
              <XIcon />
            </Button>
          </Primitive.Close>
        )}
      </Primitive.Content>
    </DialogPortal>
  )
}

/**
 * The right padding keeps the heading clear of the close button, which is placed absolutely in the
 * corner and takes no room in the layout.
 */
export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="dialog-header" className={cn('flex flex-col gap-1 pr-6', className)} {...props} />
}

export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="dialog-footer"
      className={cn('flex flex-wrap items-center justify-end gap-2', className)}
      {...props}
    />
  )
}

export function DialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title
      data-slot="dialog-title"
      className={cn('font-semibold text-base', className)}
      {...props}
    />
  )
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      data-slot="dialog-description"
      className={cn('text-muted-foreground', className)}
      {...props}
    />
  )
}
