/*
 * Builds a panel that slides in from one edge, on top of the Radix dialog. Opening, closing and
 * naming are the dialog's; what is added is the side, the slide and the place. With a portal
 * container around it the sheet covers that box, otherwise the window. The content sits inside the
 * overlay, so the overlay's position and clipping apply to it as well.
 */
import { XIcon } from 'lucide-react'
import { Dialog as Primitive } from 'radix-ui'
import type { ComponentProps, CSSProperties } from 'react'
import { BoxOverlay, useBoxDialog } from './box-dialog.tsx'
import { Button } from './button.tsx'
import { cn } from './cn.ts'
import { Dialog, DialogDescription, DialogTitle, overlayClass } from './dialog.tsx'
import {
  type PortalTarget,
  useOverlayPlacement,
  usePortalContainer,
  usePortalTarget,
} from './portal-container.tsx'
import { useFocusReturn } from './use-focus-return.ts'

/**
 * The same component as Dialog, so the Radix parts below find their state in its context.
 */
export const Sheet = Dialog

export function SheetTrigger(props: ComponentProps<typeof Primitive.Trigger>) {
  return <Primitive.Trigger data-slot="sheet-trigger" {...props} />
}

export function SheetClose(props: ComponentProps<typeof Primitive.Close>) {
  return <Primitive.Close data-slot="sheet-close" {...props} />
}

/**
 * The percentages are of the overlay, so a sheet leaves at least 15% of it uncovered. `from` is
 * where the slide begins, across and then down, in the sheet's own size: `100% 0` for the right
 * side is one full width further right.
 */
const sides = {
  top: { className: 'inset-x-0 top-0 max-h-[85%] border-b', from: '0 -100%' },
  right: { className: 'inset-y-0 right-0 w-80 max-w-[85%] border-l', from: '100% 0' },
  bottom: { className: 'inset-x-0 bottom-0 max-h-[85%] border-t', from: '0 100%' },
  left: { className: 'inset-y-0 left-0 w-80 max-w-[85%] border-r', from: '-100% 0' },
}

export interface SheetContentProps extends ComponentProps<typeof Primitive.Content> {
  container?: PortalTarget
  side?: keyof typeof sides
}

/**
 * The later spreads win: a caller's props over the defaults, then the box dialog's, then the focus
 * return's. `style` is merged apart, so passing one keeps `--slide-from` unless it sets that
 * variable itself.
 */
export function SheetContent({
  children,
  className,
  container,
  side = 'right',
  style,
  ...props
}: SheetContentProps) {
  const placement = useOverlayPlacement()
  const focusReturn = useFocusReturn(props)
  const boxDialog = useBoxDialog(props)
  // This asks for the box from the context, not for the `container` prop. A `container` alone
  // changes where the sheet is attached, but it is still placed against the window. Radix's own
  // Overlay renders nothing in a dialog that isn't modal, and would take the sheet inside it
  // along.
  const Overlay = usePortalContainer() ? BoxOverlay : Primitive.Overlay
  const { className: sideClass, from } = sides[side]
  return (
    <Primitive.Portal container={usePortalTarget(container)}>
      {/* The sheet lies in the overlay, which cuts off what slides in from outside of it. */}
      <Overlay
        data-slot="sheet-overlay"
        className={cn(
          placement.className,
          overlayClass,
          'overflow-hidden data-[state=closed]:[animation-duration:150ms]',
        )}
        style={placement.style}
      >
        <Primitive.Content
          data-slot="sheet-content"
          className={cn(
            'absolute flex flex-col gap-4 overflow-y-auto bg-popover p-5 text-popover-foreground text-sm',
            'shadow-floating outline-none data-[state=closed]:animate-slide-out data-[state=open]:animate-slide-in',
            sideClass,
            className,
          )}
          style={{ '--slide-from': from, ...style } as CSSProperties}
          {...props}
          {...boxDialog}
          {...focusReturn}
        >
          {children}
          <Primitive.Close asChild>
            <Button variant="ghost" size="icon-sm" aria-label="Close" className="absolute top-3 right-3">
              <XIcon />
            </Button>
          </Primitive.Close>
        </Primitive.Content>
      </Overlay>
    </Primitive.Portal>
  )
}

/**
 * The padding on the right keeps a long title from running under the close button.
 */
export function SheetHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="sheet-header" className={cn('flex flex-col gap-1 pr-6', className)} {...props} />
}

/**
 * `mt-auto` pushes it to the lower end when the content leaves room.
 */
export function SheetFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="sheet-footer" className={cn('mt-auto flex flex-wrap gap-2', className)} {...props} />
}

/**
 * Radix links the title to the dialog as its name, which works here because the sheet is that
 * dialog.
 */
export const SheetTitle = DialogTitle

export const SheetDescription = DialogDescription
