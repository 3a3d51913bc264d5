/*
 * A radix-ui switch in the app's look; the primitive keeps the state and its `data-state` moves
 * and colours the thumb.
 */
import { Switch as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * The track is 7 units wide with 0.5 of padding at each end, which leaves 6: the thumb takes 3 and
 * moves by 3. Change these together.
 */
export function Switch({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      data-slot="switch"
      className={cn(
        'focus-ring inline-flex h-4 w-7 shrink-0 items-center rounded-pill p-0.5 transition-colors duration-100',
        'bg-muted-foreground/50 hover:bg-muted-foreground/65 data-[state=checked]:bg-primary',
        'disabled:pointer-events-none disabled:opacity-60',
        className,
      )}
      {...props}
    >
      <Primitive.Thumb className="size-3 rounded-pill bg-background transition-transform duration-100 data-[state=checked]:translate-x-3 data-[state=checked]:bg-primary-foreground" />
    </Primitive.Root>
  )
}
