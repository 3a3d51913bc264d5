/*
 * Draws a radix-ui slider with a track, a filled range and a thumb for each value. Both value
 * props go on to the primitive as they came; the list worked out here serves to count thumbs. The
 * label goes to the thumbs rather than the root, since each thumb is what has the slider role.
 */
import { Slider as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/** One thumb for each number of `value` or `defaultValue`. */
export function Slider({
  'aria-label': label,
  'aria-labelledby': labelledBy,
  className,
  defaultValue,
  max = 100,
  min = 0,
  value,
  ...props
}: ComponentProps<typeof Primitive.Root>) {
  // `[20, 80]` gives two thumbs, an empty list none, and no value at all one thumb at `min`, which
  // is also where the primitive starts then.
  const values = value ?? defaultValue ?? [min]
  return (
    <Primitive.Root
      data-slot="slider"
      defaultValue={defaultValue}
      max={max}
      min={min}
      value={value}
      className={cn(
        'relative flex w-full touch-none select-none items-center py-1.5 data-[disabled]:opacity-60',
        'data-[orientation=vertical]:h-full data-[orientation=vertical]:min-h-32 data-[orientation=vertical]:w-auto data-[orientation=vertical]:flex-col data-[orientation=vertical]:px-1.5 data-[orientation=vertical]:py-0',
        className,
      )}
      {...props}
    >
      <Primitive.Track className="relative grow overflow-hidden rounded-pill bg-primary/15 data-[orientation=horizontal]:h-1 data-[orientation=vertical]:w-1">
        <Primitive.Range className="absolute bg-primary data-[orientation=horizontal]:h-full data-[orientation=vertical]:w-full" />
      </Primitive.Track>
      {values.map((_, index) => (
        <Primitive.Thumb
          // biome-ignore lint/suspicious/noArrayIndexKey: a thumb is its place among the others
          key={index}
          aria-label={label}
          aria-labelledby={labelledBy}
          className="focus-ring block size-3.5 shrink-0 rounded-pill border border-primary bg-background shadow-raised disabled:pointer-events-none"
        />
      ))}
    </Primitive.Root>
  )
}
