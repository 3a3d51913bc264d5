/*
 * Styles Radix's navigation menu for two ways of showing panels. With viewport on, the library
 * draws the open content inside one shared frame below the bar; with it off, each content stays in
 * its own item and has to bring its own frame. The root writes the choice to data-viewport, and
 * the content's classes read it from there through the group named navigation. The library keeps
 * which item is open.
 */
import { ChevronDownIcon } from 'lucide-react'
import { NavigationMenu as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

export interface NavigationMenuProps extends ComponentProps<typeof Primitive.Root> {
  /** Whether open panels share one moving frame instead of each hanging under its own trigger. */
  viewport?: boolean
}

export function NavigationMenu({ children, className, viewport = true, ...props }: NavigationMenuProps) {
  // The root is positioned, because the shared frame places itself against it. The frame is added
  // after the children, so callers don't render NavigationMenuViewport themselves unless they have
  // turned viewport off.
  return (
    <Primitive.Root
      data-slot="navigation-menu"
      data-viewport={viewport}
      className={cn('group/navigation relative flex w-fit max-w-full items-center', className)}
      {...props}
    >
      {children}
      {viewport && <NavigationMenuViewport />}
    </Primitive.Root>
  )
}

export function NavigationMenuList({ className, ...props }: ComponentProps<typeof Primitive.List>) {
  return (
    <Primitive.List
      data-slot="navigation-menu-list"
      className={cn('flex list-none items-center gap-0.5', className)}
      {...props}
    />
  )
}

export function NavigationMenuItem({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  // Positioned so that, without the shared frame, a panel's top-full is measured from its own item
  // and it hangs under its own trigger.
  return <Primitive.Item data-slot="navigation-menu-item" className={cn('relative', className)} {...props} />
}

export function NavigationMenuTrigger({
  children,
  className,
  ...props
}: ComponentProps<typeof Primitive.Trigger>) {
  // This unnamed group is the trigger itself, apart from the named one on the root. Through it the
  // arrow turns by the trigger's own open state.
  return (
    <Primitive.Trigger
      data-slot="navigation-menu-trigger"
      className={cn(
        'group focus-ring flex h-7 select-none items-center gap-1 rounded-md px-2.5 font-medium text-sm hover:bg-accent',
        'hover:text-accent-foreground data-[state=open]:bg-accent disabled:pointer-events-none disabled:opacity-60',
        className,
      )}
      {...props}
    >
      {children}
      <ChevronDownIcon
        aria-hidden
        className="size-3.5 text-muted-foreground transition-transform duration-150 group-data-[state=open]:rotate-180"
      />
    </Primitive.Trigger>
  )
}

export function NavigationMenuContent({ className, ...props }: ComponentProps<typeof Primitive.Content>) {
  // The long line applies only while data-viewport is false. It then gives the panel the position,
  // border, background and shadow that the shared frame has otherwise; applied in both cases, they
  // would draw a frame within a frame.
  return (
    <Primitive.Content
      data-slot="navigation-menu-content"
      className={cn(
        'w-max min-w-48 max-w-96 p-1',
        'group-data-[viewport=false]/navigation:absolute group-data-[viewport=false]/navigation:top-full group-data-[viewport=false]/navigation:z-50 group-data-[viewport=false]/navigation:mt-1.5 group-data-[viewport=false]/navigation:rounded-lg group-data-[viewport=false]/navigation:border group-data-[viewport=false]/navigation:bg-popover group-data-[viewport=false]/navigation:text-popover-foreground group-data-[viewport=false]/navigation:shadow-floating',
        className,
      )}
      {...props}
    />
  )
}

export function NavigationMenuLink({ className, ...props }: ComponentProps<typeof Primitive.Link>) {
  // Children are laid out in a column, so a title and a line of description stand one above the
  // other.
  return (
    <Primitive.Link
      data-slot="navigation-menu-link"
      className={cn(
        'focus-ring-inset flex min-h-7 flex-col justify-center rounded-md px-2.5 py-1 text-sm hover:bg-accent hover:text-accent-foreground',
        'data-[active=true]:bg-accent',
        className,
      )}
      {...props}
    />
  )
}

/** A small pointer under the open trigger. */
export function NavigationMenuIndicator({ className, ...props }: ComponentProps<typeof Primitive.Indicator>) {
  // The square of 8 pixels is turned by 45 degrees and moved down by half the height of its box.
  // The box is 6 pixels high and hides what overflows, so only the upper corner remains, as a
  // triangle pointing at the trigger.
  return (
    <Primitive.Indicator
      data-slot="navigation-menu-indicator"
      className={cn('top-full z-10 flex h-1.5 items-end justify-center overflow-hidden', className)}
      {...props}
    >
      <div className="relative top-1/2 size-2 rotate-45 bg-border" />
    </Primitive.Indicator>
  )
}

export function NavigationMenuViewport({ className, ...props }: ComponentProps<typeof Primitive.Viewport>) {
  // The outer element does the placing, and its padding leaves the gap of 6 pixels below the bar.
  // The inner one takes its width and height from variables that the library sets to the size of
  // the open content. Going from one panel to another therefore changes the size in a transition,
  // and overflow-hidden cuts off what doesn't fit meanwhile.
  return (
    <div className="absolute top-full left-0 z-50 pt-1.5">
      <Primitive.Viewport
        data-slot="navigation-menu-viewport"
        className={cn(
          'h-(--radix-navigation-menu-viewport-height) w-(--radix-navigation-menu-viewport-width) origin-top overflow-hidden',
          'rounded-lg border bg-popover text-popover-foreground shadow-floating transition-[width,height] duration-150',
          'data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in',
          className,
        )}
        {...props}
      />
    </div>
  )
}
