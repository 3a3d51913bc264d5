import { ScrollArea as Primitive } from 'radix-ui'
import type { ComponentProps, Ref } from 'react'
import { cn } from './cn.ts'

export interface ScrollAreaProps extends ComponentProps<typeof Primitive.Root> {
  /** The element that scrolls, for callers that read or set its position. */
  viewportRef?: Ref<HTMLDivElement>
}

export function ScrollArea({ children, className, viewportRef, ...props }: ScrollAreaProps) {
  return (
    <Primitive.Root
      data-slot="scroll-area"
      className={cn('relative flex flex-col overflow-hidden', className)}
      {...props}
    >
      {/* Reachable with Tab, so that the arrow keys scroll a text that holds no control of its own. */}
      <Primitive.Viewport
        ref={viewportRef}
        tabIndex={0}
        className="focus-ring-inset min-h-0 w-full flex-1 rounded-[inherit]"
      >
        {children}
      </Primitive.Viewport>
      <ScrollBar />
      <ScrollBar orientation="horizontal" />
      <Primitive.Corner />
    </Primitive.Root>
  )
}

export function ScrollBar({
  className,
  orientation = 'vertical',
  ...props
}: ComponentProps<typeof Primitive.Scrollbar>) {
  return (
    <Primitive.Scrollbar
      data-slot="scroll-bar"
      orientation={orientation}
      className={cn(
        'flex touch-none select-none p-0.5 transition-colors duration-100',
        orientation === 'vertical' ? 'h-full w-2' : 'h-2 flex-col',
        className,
      )}
      {...props}
    >
      <Primitive.Thumb className="relative flex-1 rounded-pill bg-foreground/20 hover:bg-foreground/35" />
    </Primitive.Scrollbar>
  )
}
