import type { VariantProps } from 'class-variance-authority'
import { AlertDialog as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { buttonVariants } from './button.tsx'
import { cn } from './cn.ts'
import { dialogBoxClass, overlayClass } from './dialog.tsx'
import { type PortalTarget, useOverlayPlacement, usePortalTarget } from './portal-container.tsx'
import { useFocusReturn } from './use-focus-return.ts'

export function AlertDialog(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root {...props} />
}

export function AlertDialogTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="alert-dialog-trigger" {...props} />
}

export function AlertDialogPortal({ container, ...props }: ComponentProps<typeof Primitive.Portal>) {
  return <Primitive.Portal container={usePortalTarget(container)} {...props} />
}

export function AlertDialogOverlay({ className, style, ...props }: ComponentProps<typeof Primitive.Overlay>) {
  const placement = useOverlayPlacement()
  return (
    <Primitive.Overlay
      data-slot="alert-dialog-overlay"
      className={cn(placement.className, overlayClass, className)}
      style={{ ...placement.style, ...style }}
      {...props}
    />
  )
}

export interface AlertDialogContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
  /** Off where the dialog fills a window of its own. */
  showOverlay?: boolean
}

export function AlertDialogContent({
  className,
  container,
  showOverlay = true,
  style,
  ...props
}: AlertDialogContentProps) {
  const placement = useOverlayPlacement()
  const focusReturn = useFocusReturn({
    onCloseAutoFocus: props.onCloseAutoFocus,
    onOpenAutoFocus(event) {
      props.onOpenAutoFocus?.(event)
      // The kit gives the focus to the cancel button, and without one to nothing.
      const content = event.currentTarget as HTMLElement
      queueMicrotask(() => {
        if (!content.contains(document.activeElement)) content.focus({ preventScroll: true })
      })
    },
  })
  return (
    <AlertDialogPortal container={container}>
      {showOverlay && <AlertDialogOverlay />}
      <Primitive.Content
        data-slot="alert-dialog-content"
        className={cn(placement.className, dialogBoxClass, className)}
        style={{ ...placement.style, ...style }}
        {...props}
        {...focusReturn}
      />
    </AlertDialogPortal>
  )
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="alert-dialog-header" className={cn('flex flex-col gap-1', className)} {...props} />
}

export function AlertDialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="alert-dialog-footer"
      className={cn('flex flex-wrap items-center justify-end gap-2', className)}
      {...props}
    />
  )
}

export function AlertDialogTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title
      data-slot="alert-dialog-title"
      className={cn('font-semibold text-base', className)}
      {...props}
    />
  )
}

export function AlertDialogDescription({
  className,
  ...props
}: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      data-slot="alert-dialog-description"
      className={cn('text-muted-foreground', className)}
      {...props}
    />
  )
}

export interface AlertDialogActionProps
  extends ComponentProps<typeof Primitive.Action>,
    VariantProps<typeof buttonVariants> {}

export function AlertDialogAction({ className, size, variant, ...props }: AlertDialogActionProps) {
  return (
    <Primitive.Action
      data-slot="alert-dialog-action"
      className={cn(buttonVariants({ size, variant }), className)}
      {...props}
    />
  )
}

export function AlertDialogCancel({
  className,
  size,
  variant = 'outline',
  ...props
}: AlertDialogActionProps) {
  return (
    <Primitive.Cancel
      data-slot="alert-dialog-cancel"
      className={cn(buttonVariants({ size, variant }), className)}
      {...props}
    />
  )
}
