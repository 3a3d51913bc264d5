/*
 * Builds a question box from the Radix dialog, with the role of an alertdialog. The content joins
 * three hooks, for its place, its behaviour as a box and the focus, and refuses to close for a
 * press outside. Action and cancel both just close it; what an answer does is up to the caller's
 * onClick. The content finds the cancel button by its data-slot to give it the first focus, so
 * that name ties the two together.
 */
import type { VariantProps } from 'class-variance-authority'
import { Dialog as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { useBoxDialog } from './box-dialog.tsx'
import { buttonVariants } from './button.tsx'
import { cn } from './cn.ts'
import { Dialog, DialogOverlay, DialogPortal, dialogBoxClass } from './dialog.tsx'
import { type PortalTarget, useOverlayPlacement } from './portal-container.tsx'
import { useFocusReturn } from './use-focus-return.ts'

/**
 * Asks something that has to be answered: a press beside it doesn't close it. The kit's own one can't do without taking
 * the whole window, so this is its dialog in that role.
 */
export const AlertDialog = Dialog

export function AlertDialogTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="alert-dialog-trigger" {...props} />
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
    // The caller's handler goes first, and if it prevents the default, the focus is left to it.
    // Otherwise the default is prevented here, or Radix would focus the first control it finds.
    onOpenAutoFocus(event) {
      props.onOpenAutoFocus?.(event)
      if (event.defaultPrevented) return
      event.preventDefault()
      // The harmless answer.
      const content = event.currentTarget as HTMLElement
      // Without a cancel button the box itself takes the focus, so that the keyboard is inside it
      // all the same.
      const cancel = content.querySelector<HTMLElement>('[data-slot="alert-dialog-cancel"]')
      const target = cancel ?? content
      target.focus({ preventScroll: true })
    },
  })
  // It gets the caller's props because its own are spread after them below and win where both set
  // the same one.
  const boxDialog = useBoxDialog(props)
  // The order of the spreads matters. The focus handlers come after the caller's props, which
  // still hold his own, already handed to useFocusReturn. onInteractOutside stands last, so no
  // caller can replace it.
  return (
    <DialogPortal container={container}>
      {showOverlay && <DialogOverlay data-slot="alert-dialog-overlay" />}
      <Primitive.Content
        data-slot="alert-dialog-content"
        role="alertdialog"
        className={cn(placement.className, dialogBoxClass, className)}
        style={{ ...placement.style, ...style }}
        {...props}
        {...boxDialog}
        {...focusReturn}
        onInteractOutside={event => event.preventDefault()}
      />
    </DialogPortal>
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

/**
 * Radix names the dialog by this title for screen readers, so a dialog needs one.
 */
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
  extends ComponentProps<typeof Primitive.Close>,
    VariantProps<typeof buttonVariants> {}

/**
 * Radix runs the caller's onClick before it closes. An answer that has to keep the dialog open can
 * prevent the default there.
 */
export function AlertDialogAction({ className, size, variant, ...props }: AlertDialogActionProps) {
  return (
    <Primitive.Close
      data-slot="alert-dialog-action"
      className={cn(buttonVariants({ size, variant }), className)}
      {...props}
    />
  )
}

/**
 * Outlined unless told otherwise, so that it stands back behind the action. Another data-slot
 * would cost it the first focus.
 */
export function AlertDialogCancel({
  className,
  size,
  variant = 'outline',
  ...props
}: AlertDialogActionProps) {
  return (
    <Primitive.Close
      data-slot="alert-dialog-cancel"
      className={cn(buttonVariants({ size, variant }), className)}
      {...props}
    />
  )
}
