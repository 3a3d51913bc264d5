/*
 * Builds a draggable edge panel on vaul, with the same split as the dialog between covering the
 * page and staying inside a box. Drawer sets up the behaviour, and DrawerContent draws the portal,
 * the overlay and the panel. Both ask usePortalContainer whether they are in a box, and they have
 * to agree: the overlay chosen in the content relies on the modal setting chosen in the root.
 */
import type { ComponentProps } from 'react'
import { Drawer as Primitive } from 'vaul'
import { BoxOverlay, useBoxDialog } from './box-dialog.tsx'
import { cn } from './cn.ts'
import { overlayClass } from './dialog.tsx'
import {
  type PortalTarget,
  useOverlayPlacement,
  usePortalContainer,
  usePortalTarget,
} from './portal-container.tsx'
import { useFocusReturn } from './use-focus-return.ts'

/** A panel that the user can also drag away. */
export function Drawer(props: ComponentProps<typeof Primitive.Root>) {
  // The kit fixes the whole page while a drawer is open; inside a box that would move everything around it.
  const container = usePortalContainer()
  // Spread after the caller's props, so inside a box these three settings can't be overridden.
  // Outside of one it is undefined, which spreads to nothing, and the caller's own modal setting
  // stands. autoFocus comes before the props and is therefore just a default.
  const inBox = container ? { container, modal: false, noBodyStyles: true } : undefined
  return <Primitive.Root autoFocus {...props} {...inBox} />
}

export function DrawerTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="drawer-trigger" {...props} />
}

export function DrawerClose(props: ComponentProps<typeof Primitive.Close>) {
  return <Primitive.Close data-slot="drawer-close" {...props} />
}

export interface DrawerContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
}

/**
 * The panel's side is not known here: vaul writes the direction into a data attribute, and the
 * class variants below pick edges, size, rounding and border from it. A top or bottom drawer grows
 * to at most 85% of the height; a left or right one is 20rem wide but at most 85% of the width, so
 * part of the overlay stays free to press. The small grip is shown for the bottom direction only.
 */
export function DrawerContent({ children, className, container, style, ...props }: DrawerContentProps) {
  const placement = useOverlayPlacement()
  const target = usePortalTarget(container)
  const focusReturn = useFocusReturn(props)
  const boxDialog = useBoxDialog(props)
  // Looks at the surrounding box and not at the container prop, so passing a container alone moves
  // the drawer but keeps the ordinary overlay.
  const isInBox = usePortalContainer() !== null
  return (
    <Primitive.Portal container={target}>
      {isInBox ? (
        // The kit closes a drawer by a press outside of it only when it is modal.
        <Primitive.Close asChild>
          <BoxOverlay data-slot="drawer-overlay" />
        </Primitive.Close>
      ) : (
        <Primitive.Overlay
          data-slot="drawer-overlay"
          className={cn(placement.className, overlayClass)}
          style={placement.style}
        />
      )}
      <Primitive.Content
        data-slot="drawer-content"
        className={cn(
          placement.className,
          'z-50 flex flex-col gap-4 overflow-y-auto border-border bg-popover p-5 text-popover-foreground text-sm outline-none',
          'data-[vaul-drawer-direction=bottom]:inset-x-0 data-[vaul-drawer-direction=bottom]:bottom-0 data-[vaul-drawer-direction=bottom]:max-h-[85%] data-[vaul-drawer-direction=bottom]:rounded-t-xl data-[vaul-drawer-direction=bottom]:border-t',
          'data-[vaul-drawer-direction=top]:inset-x-0 data-[vaul-drawer-direction=top]:top-0 data-[vaul-drawer-direction=top]:max-h-[85%] data-[vaul-drawer-direction=top]:rounded-b-xl data-[vaul-drawer-direction=top]:border-b',
          'data-[vaul-drawer-direction=left]:inset-y-0 data-[vaul-drawer-direction=left]:left-0 data-[vaul-drawer-direction=left]:w-80 data-[vaul-drawer-direction=left]:max-w-[85%] data-[vaul-drawer-direction=left]:border-r',
          'data-[vaul-drawer-direction=right]:inset-y-0 data-[vaul-drawer-direction=right]:right-0 data-[vaul-drawer-direction=right]:w-80 data-[vaul-drawer-direction=right]:max-w-[85%] data-[vaul-drawer-direction=right]:border-l',
          className,
        )}
        style={style}
        {...props}
        {...boxDialog}
        {...focusReturn}
      >
        <div
          aria-hidden
          className="mx-auto hidden h-1 w-10 shrink-0 rounded-pill bg-muted-foreground/40 [[data-vaul-drawer-direction=bottom]>&]:block"
        />
        {children}
      </Primitive.Content>
    </Primitive.Portal>
  )
}

export function DrawerHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="drawer-header" className={cn('flex flex-col gap-1', className)} {...props} />
}

/**
 * The automatic top margin pushes the footer to the far end when the panel is taller than its
 * content, as a left or right drawer often is.
 */
export function DrawerFooter({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div data-slot="drawer-footer" className={cn('mt-auto flex flex-wrap gap-2', className)} {...props} />
  )
}

export function DrawerTitle({ className, ...props }: ComponentProps<typeof Primitive.Title>) {
  return (
    <Primitive.Title
      data-slot="drawer-title"
      className={cn('font-semibold text-base', className)}
      {...props}
    />
  )
}

export function DrawerDescription({ className, ...props }: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      data-slot="drawer-description"
      className={cn('text-muted-foreground', className)}
      {...props}
    />
  )
}
