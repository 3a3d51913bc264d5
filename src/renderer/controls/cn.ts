import { type ClassValue, clsx } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

/** Knows the theme's own names; without them `text-2xs` would count as a colour and drop a real one. */
const merge = extendTailwindMerge({
  extend: {
    theme: {
      text: ['2xs'],
      radius: ['pill'],
      shadow: ['raised', 'floating'],
      animate: ['fade-in', 'fade-out', 'pop-in', 'pop-out', 'slide-in', 'slide-out', 'fold', 'unfold'],
    },
  },
})

/** Joins class names; where two set the same property, the later one counts. */
export function cn(...values: ClassValue[]): string {
  return merge(clsx(values))
}
