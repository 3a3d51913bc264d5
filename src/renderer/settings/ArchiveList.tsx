import { type ReactNode, useState } from 'react'
import { cn } from '../controls/cn.ts'
import { useRowsInView } from '../sidebar/use-rows-in-view.ts'

const ROW_HEIGHT_PX = 57

export interface ArchiveListProps {
  /** Draws what stands in a row. */
  children: (index: number) => ReactNode
  count: number
  keyOf: (index: number) => string
}

/** The rows of a project. Only those in view are drawn: over the years there may be thousands. */
export function ArchiveList({ children, count, keyOf }: ArchiveListProps) {
  const { list, range } = useRowsInView(ROW_HEIGHT_PX)
  /** The row that had the keyboard last stays, or scrolling would take the keyboard away. */
  const [usedKey, setUsedKey] = useState<string>()
  const drawn = Array.from({ length: count }, (_, index) => index).filter(
    index => (index >= range.start && index < range.end) || keyOf(index) === usedKey,
  )
  return (
    <div ref={list} style={{ height: count * ROW_HEIGHT_PX }}>
      <ul className="relative">
        {drawn.map(index => (
          <li
            key={keyOf(index)}
            aria-posinset={index + 1}
            aria-setsize={count}
            className={cn(
              'absolute inset-x-0 flex items-center gap-3 border-border/60 px-4',
              index > 0 && 'border-t',
            )}
            style={{ height: ROW_HEIGHT_PX, top: index * ROW_HEIGHT_PX }}
            onFocus={() => setUsedKey(keyOf(index))}
          >
            {children(index)}
          </li>
        ))}
      </ul>
    </div>
  )
}
