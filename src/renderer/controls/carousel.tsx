/*
 * Wraps Embla's carousel in parts that share one context. `Carousel` creates the Embla instance
 * and provides its viewport ref, the scroll function and whether there is more to either side.
 * `CarouselContent` must attach that ref, as Embla doesn't start without an element. Buttons and
 * arrow keys only ask for a move; Embla's events then report where it ended and switch the buttons
 * on or off.
 */
import useEmblaCarousel, { type UseEmblaCarouselType } from 'embla-carousel-react'
import { ArrowLeftIcon, ArrowRightIcon } from 'lucide-react'
import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  useContext,
  useEffect,
  useState,
} from 'react'
import { Button } from './button.tsx'
import { cn } from './cn.ts'

type CarouselApi = UseEmblaCarouselType[1]
type CarouselOptions = Parameters<typeof useEmblaCarousel>[0]

interface CarouselState {
  canScrollNext: boolean
  canScrollPrevious: boolean
  orientation: 'horizontal' | 'vertical'
  scroll: (direction: -1 | 1) => void
  viewportRef: UseEmblaCarouselType[0]
}

/**
 * Null stands for having no `Carousel` above, which `useCarousel` turns into a clear error.
 */
const CarouselContext = createContext<CarouselState | null>(null)

function useCarousel(): CarouselState {
  const state = useContext(CarouselContext)
  if (!state) throw new Error('This part of a carousel stands outside a Carousel.')
  return state
}

export interface CarouselProps extends ComponentProps<'section'> {
  opts?: CarouselOptions
  orientation?: 'horizontal' | 'vertical'
  setApi?: (api: CarouselApi) => void
}

export function Carousel({ className, opts, orientation = 'horizontal', setApi, ...props }: CarouselProps) {
  // `axis` comes after the options, so that an axis among them can't disagree with the layout and
  // the arrow keys, which follow `orientation`.
  const [viewportRef, api] = useEmblaCarousel({ ...opts, axis: orientation === 'horizontal' ? 'x' : 'y' })
  // Both buttons start disabled, until Embla is running and has been asked.
  const [reach, setReach] = useState({ canScrollNext: false, canScrollPrevious: false })

  useEffect(() => {
    // Embla hands out its API only after the viewport is mounted, so the first run finds none.
    if (!api) return
    setApi?.(api)
    const update = () =>
      setReach({ canScrollNext: api.canScrollNext(), canScrollPrevious: api.canScrollPrev() })
    // Asked once right away, since "select" comes only with a later move. "reInit" covers changes
    // of slides, size or options, after which the ends may lie elsewhere.
    update()
    api.on('select', update).on('reInit', update)
    // A new `setApi` function also gets here and subscribes again, so a stable one, such as a
    // state setter, spares that work.
    return () => {
      api.off('select', update).off('reInit', update)
    }
  }, [api, setApi])

  function scroll(direction: -1 | 1) {
    // The slides are moved by script, out of reach of the style sheet's rule for reduced motion.
    const jump = window.matchMedia('(prefers-reduced-motion: reduce)').matches
    if (direction === 1) api?.scrollNext(jump)
    else api?.scrollPrev(jump)
  }

  function scrollByKey(event: KeyboardEvent) {
    // In a horizontal carousel ArrowRight gives 1 and ArrowLeft gives -1. ArrowUp and ArrowDown
    // return before `preventDefault`, so they can still scroll the page.
    const [previous, next] =
      orientation === 'horizontal' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown']
    if (event.key !== previous && event.key !== next) return
    event.preventDefault()
    scroll(event.key === next ? 1 : -1)
  }

  return (
    <CarouselContext value={{ ...reach, orientation, scroll, viewportRef }}>
      <section
        data-slot="carousel"
        aria-label="Carousel"
        aria-roledescription="carousel"
        className={cn('relative', className)}
        onKeyDownCapture={scrollByKey}
        {...props}
      />
    </CarouselContext>
  )
}

export function CarouselContent({ className, ...props }: ComponentProps<'div'>) {
  const { orientation, viewportRef } = useCarousel()
  // The outer element is the viewport that Embla measures and that clips; the caller's class and
  // props go to the track inside. The track's negative margin cancels the padding of the first
  // slide, so that it starts flush with the edge.
  return (
    <div ref={viewportRef} data-slot="carousel-content" className="overflow-hidden">
      <div
        className={cn('flex', orientation === 'horizontal' ? '-ml-3' : '-mt-3 flex-col', className)}
        {...props}
      />
    </div>
  )
}

export function CarouselItem({ className, ...props }: ComponentProps<'fieldset'>) {
  const { orientation } = useCarousel()
  // The gap is padding within each slide and so counts in its width. `basis-full` shows one slide
  // at a time; a class such as `basis-1/2` replaces it and shows two.
  return (
    <fieldset
      data-slot="carousel-item"
      aria-roledescription="slide"
      className={cn(
        'm-0 min-w-0 shrink-0 grow-0 basis-full border-0 p-0',
        orientation === 'horizontal' ? 'pl-3' : 'pt-3',
        className,
      )}
      {...props}
    />
  )
}

export function CarouselPrevious({ className, ...props }: ComponentProps<typeof Button>) {
  const { canScrollPrevious, orientation, scroll } = useCarousel()
  // Props are spread last, so an `onClick` or `disabled` from the caller takes the place of the
  // one here. In a vertical carousel the quarter turn makes the left arrow point up.
  return (
    <Button
      data-slot="carousel-previous"
      variant="outline"
      size="icon"
      aria-label="Previous slide"
      disabled={!canScrollPrevious}
      onClick={() => scroll(-1)}
      className={cn(
        'absolute rounded-pill',
        orientation === 'horizontal'
          ? '-left-10 top-1/2 -translate-y-1/2'
          : '-top-10 left-1/2 -translate-x-1/2 rotate-90',
        className,
      )}
      {...props}
    >
      <ArrowLeftIcon />
    </Button>
  )
}

export function CarouselNext({ className, ...props }: ComponentProps<typeof Button>) {
  const { canScrollNext, orientation, scroll } = useCarousel()
  // The right arrow points down after the same quarter turn. With the `loop` option Embla reports
  // that it can scroll on at the last slide too, so the button stays enabled.
  return (
    <Button
      data-slot="carousel-next"
      variant="outline"
      size="icon"
      aria-label="Next slide"
      disabled={!canScrollNext}
      onClick={() => scroll(1)}
      className={cn(
        'absolute rounded-pill',
        orientation === 'horizontal'
          ? '-right-10 top-1/2 -translate-y-1/2'
          : '-bottom-10 left-1/2 -translate-x-1/2 rotate-90',
        className,
      )}
      {...props}
    >
      <ArrowRightIcon />
    </Button>
  )
}
