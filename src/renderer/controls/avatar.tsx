import { Avatar as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from './cn.ts'

/**
 * The keys are also the sizes that the type allows. The text size goes with the box, for the
 * letters of a fallback.
 */
const sizeClasses = { sm: 'size-5 text-2xs', default: 'size-7 text-xs', lg: 'size-10 text-sm' }

export interface AvatarProps extends ComponentProps<typeof Primitive.Root> {
  size?: keyof typeof sizeClasses
}

export function Avatar({ className, size = 'default', ...props }: AvatarProps) {
  return (
    <Primitive.Root
      data-slot="avatar"
      className={cn(
        'relative flex shrink-0 select-none overflow-hidden rounded-pill',
        sizeClasses[size],
        className,
      )}
      {...props}
    />
  )
}

/**
 * Radix renders it once the picture has loaded, so a broken address leaves the fallback in place.
 */
export function AvatarImage({ className, ...props }: ComponentProps<typeof Primitive.Image>) {
  return (
    <Primitive.Image
      data-slot="avatar-image"
      className={cn('size-full object-cover', className)}
      {...props}
    />
  )
}

/** Initials or an icon, shown while there is no picture. */
export function AvatarFallback({ className, ...props }: ComponentProps<typeof Primitive.Fallback>) {
  return (
    <Primitive.Fallback
      data-slot="avatar-fallback"
      className={cn(
        'flex size-full items-center justify-center bg-secondary font-medium text-secondary-foreground',
        className,
      )}
      {...props}
    />
  )
}
