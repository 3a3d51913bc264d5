import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { type ReactNode, useRef } from 'react'
import { cn } from '../../controls/cn.ts'

export interface VirtualStackProps {
  /** Stands below the items. */
  after?: ReactNode
  /** Draws one item. */
  children: (index: number) => ReactNode
  className?: string
  count: number
  /** In pixels. Items are measured once they are drawn. */
  estimatedSize: number
  gap?: number
  /** Stays drawn when it is scrolled away: the browser doesn't tell the end of a drag to what is gone. */
  keptIndex?: number
  keyOf: (index: number) => string
}

/** Items below each other, of which only those near the visible ones are drawn. */
export function VirtualStack(props: VirtualStackProps) {
  const { count, estimatedSize, gap = 0, keptIndex = -1, keyOf } = props
  const scroller = useRef<HTMLDivElement>(null)
  const virtualizer = useVirtualizer({
    count,
    estimateSize: () => estimatedSize,
    gap,
    getItemKey: keyOf,
    getScrollElement: () => scroller.current,
    overscan: 8,
    rangeExtractor(range) {
      const indexes = defaultRangeExtractor(range)
      return keptIndex === -1 || indexes.includes(keptIndex) ? indexes : [...indexes, keptIndex]
    },
  })
  return (
    <div
      ref={scroller}
      className={cn('max-h-(--multi-table-stack-height) min-h-0 overflow-y-auto', props.className)}
    >
      <div className="relative" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, key, start }) => (
          <div
            key={key}
            ref={virtualizer.measureElement}
            className="absolute inset-x-0 top-0"
            data-index={index}
            style={{ transform: `translateY(${start}px)` }}
          >
            {props.children(index)}
          </div>
        ))}
      </div>
      {props.after}
    </div>
  )
}
