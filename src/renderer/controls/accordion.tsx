/*
 * Dresses the Radix accordion: a root, its items, the trigger that opens one and the content that
 * unfolds. Radix keeps which items are open and writes it on the parts as data-state; the chevron
 * and the fold animations go by that, so no state is held here.
 */
import { ChevronDownIcon } from 'lucide-react'
import { Accordion as Primitive } from 'radix-ui'
import type { ComponentProps, CSSProperties } from 'react'
import { cn } from './cn.ts'

export function Accordion(props: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="accordion" {...props} />
}

export function AccordionItem({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      data-slot="accordion-item"
      className={cn('border-b last:border-b-0', className)}
      {...props}
    />
  )
}

export function AccordionTrigger({
  children,
  className,
  ...props
}: ComponentProps<typeof Primitive.Trigger>) {
  // The chevron turns by the data-state of the trigger, which it finds through the group class.
  return (
    <Primitive.Header className="flex">
      <Primitive.Trigger
        data-slot="accordion-trigger"
        className={cn(
          'group focus-ring flex min-h-9 flex-1 select-none items-center justify-between gap-3 rounded-md py-2 text-left',
          'font-medium text-sm hover:underline disabled:pointer-events-none disabled:opacity-60',
          className,
        )}
        {...props}
      >
        {children}
        <ChevronDownIcon className="size-4 shrink-0 text-muted-foreground transition-transform duration-150 group-data-[state=open]:rotate-180" />
      </Primitive.Trigger>
    </Primitive.Header>
  )
}

/**
 * Radix measures the content and offers its height under a name of its own; this passes it on as
 * --fold-height.
 */
const foldHeight = { '--fold-height': 'var(--radix-accordion-content-height)' } as CSSProperties

export function AccordionContent({
  children,
  className,
  style,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  // The caller's class goes to the inner box, his style to the outer one. Padding on the outer box
  // would keep it from folding down to nothing.
  return (
    <Primitive.Content
      data-slot="accordion-content"
      className="overflow-hidden text-sm data-[state=closed]:animate-fold data-[state=open]:animate-unfold"
      style={{ ...foldHeight, ...style }}
      {...props}
    >
      <div className={cn('pb-3 text-muted-foreground', className)}>{children}</div>
    </Primitive.Content>
  )
}
