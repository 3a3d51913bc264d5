/*
 * Flattens a nested listing into the rows in sight, works out what a key does to them, and draws
 * the part of them near the scroll position. visibleRows makes the list, and treeKeyAction and
 * FileTreeRows both address it by index, so they must be given the same array. Which folders are
 * open, which row is active and what is selected belong to the caller; the component itself keeps
 * only the scroll position.
 */
import { ChevronRightIcon } from 'lucide-react'
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { cn } from '../controls/cn.ts'
import { Skeleton } from '../controls/skeleton.tsx'
import { FileIcon } from '../icons/FileIcon.tsx'
import { FolderImage } from '../icons/TabIcon.tsx'

/**
 * Row positions, the full height and the scrolling all come from this number, and each row is
 * given exactly this height. A row of another height would break all three.
 */
const ROW_HEIGHT_PX = 28
/** Drawn above and below what is seen, so that a quick scroll doesn't show gaps. */
const SPARE_ROWS = 8

export interface TreeRow {
  entry: WorkspaceTreeEntry
  isOpen: boolean
  /**
   * Starts at 1 for the top rows, which is also what aria-level expects. The indent follows from
   * it: level * 16 - 10 gives 6 px at level 1 and 22 px at level 2.
   */
  level: number
  /** Stands in the place of the name, for one that is being typed. */
  field?: ReactNode
}

/**
 * Puts each parent directly before its children, depth first. With src open and holding a.ts,
 * beside b.ts, the rows are src (1), a.ts (2), b.ts (1). Below a closed folder nothing is visited,
 * even if folders inside it count as open. An open folder without children yields just its own
 * row.
 */
export function visibleRows(
  entries: readonly WorkspaceTreeEntry[],
  isOpen: (path: string) => boolean,
  level = 1,
): TreeRow[] {
  return entries.flatMap(entry => {
    const open = entry.kind === 'directory' && isOpen(entry.path)
    return [
      { entry, isOpen: open, level },
      ...(open ? visibleRows(entry.children ?? [], isOpen, level + 1) : []),
    ]
  })
}

/** What a key means in a tree: go to another row, or open or close the folder of this one. */
export function treeKeyAction(
  key: string,
  rows: readonly TreeRow[],
  activeIndex: number,
): { goTo: number } | { toggle: string } | undefined {
  // Undefined when no row is active (-1) or the list is empty, so the cases below check for it.
  const active = rows[activeIndex]
  const isFolder = active?.entry.kind === 'directory'
  // Keeps the target within the list: with 5 rows, ArrowDown on row 4 stays at 4. From -1,
  // ArrowDown goes to 0. An empty list also gives 0, so the caller can't take goTo as proof that
  // the row exists.
  const clamped = (index: number) => ({ goTo: Math.max(0, Math.min(rows.length - 1, index)) })
  switch (key) {
    case 'ArrowDown':
      return clamped(activeIndex + 1)
    case 'ArrowUp':
      return clamped(activeIndex - 1)
    case 'Home':
      return clamped(0)
    case 'End':
      return clamped(rows.length - 1)
    case 'ArrowRight':
      // On a file the key changes nothing but is still answered with the current row. Undefined is
      // kept for keys that the tree has no use for.
      if (!active || !isFolder) return clamped(activeIndex)
      // The first press opens the folder and the next one steps to the row below, which is its
      // first child if it has one.
      return active.isOpen ? clamped(activeIndex + 1) : { toggle: active.entry.path }
    case 'ArrowLeft': {
      if (!active) return clamped(activeIndex)
      if (active.isOpen) return { toggle: active.entry.path }
      // The nearest earlier row with a smaller level is the parent, because parents stand before
      // their children. With levels 1, 2, 3, 3 and the last row active, that is row 1. A top row
      // has none and stays where it is.
      const parent = rows.findLastIndex((row, index) => index < activeIndex && row.level < active.level)
      return clamped(parent === -1 ? activeIndex : parent)
    }
    default:
      return undefined
  }
}

export interface FileTreeRowsProps {
  'aria-label': string
  /**
   * An index into rows, or -1 when no row is active.
   */
  activeIndex: number
  className?: string
  isMultiple?: boolean
  /**
   * Called only for keys pressed on the tree itself. Keys typed in a row's field bubble up here
   * too, and would otherwise move the active row.
   */
  onKeyDown: (event: KeyboardEvent) => void
  /**
   * Not called for a row that holds a field, so a click into the text being typed doesn't choose
   * the row.
   */
  onRowClick: (event: MouseEvent, index: number) => void
  /** Without it a click there is one on the row. */
  onToggle?: (path: string) => void
  rows: readonly TreeRow[]
  /**
   * Holds entry paths rather than indexes, so a selection survives folders being opened or closed
   * above it.
   */
  selected: ReadonlySet<string>
}

/** The rows of a tree of files to choose from. Only those in sight are drawn: a project may hold thousands. */
export function FileTreeRows({
  'aria-label': label,
  activeIndex,
  className,
  isMultiple,
  onKeyDown,
  onRowClick,
  onToggle,
  rows,
  selected,
}: FileTreeRowsProps) {
  // Makes the row ids differ between several trees on one page; aria-activedescendant points to a
  // row by such an id.
  const idPrefix = useId()
  const [scrollTop, setScrollTop] = useState(0)
  const container = useRef<HTMLDivElement>(null)
  // The container doesn't exist during the first render, so a height of 240 is assumed then.
  const viewHeight = container.current?.clientHeight ?? 240
  // At scrollTop 560 and a height of 240, the first row is 20 - 8 = 12 and the end is 29 + 8 = 37,
  // so rows 12 to 36 are drawn. slice copes with an end past the list.
  const first = Math.max(0, Math.floor(scrollTop / ROW_HEIGHT_PX) - SPARE_ROWS)
  const last = Math.ceil((scrollTop + viewHeight) / ROW_HEIGHT_PX) + SPARE_ROWS

  // Scrolls just far enough to show the active row. For row 10 in a view of 240 px at the top, its
  // lower edge is at 308, so scrollTop becomes 68. The scroll event then updates the state, which
  // draws the rows there. Only a new activeIndex starts it, so the view doesn't jump when rows
  // change.
  useEffect(() => {
    const view = container.current
    if (!view || activeIndex === -1) return
    const top = activeIndex * ROW_HEIGHT_PX
    if (top < view.scrollTop) view.scrollTop = top
    else if (top + ROW_HEIGHT_PX > view.scrollTop + view.clientHeight) {
      view.scrollTop = top + ROW_HEIGHT_PX - view.clientHeight
    }
  }, [activeIndex])

  return (
    <div
      ref={container}
      role="tree"
      tabIndex={0}
      aria-label={label}
      aria-multiselectable={isMultiple}
      aria-activedescendant={activeIndex === -1 ? undefined : `${idPrefix}${activeIndex}`}
      className={cn('group focus-ring-inset overflow-y-auto', className)}
      onKeyDown={event => event.target === event.currentTarget && onKeyDown(event)}
      onScroll={event => setScrollTop(event.currentTarget.scrollTop)}
    >
      <div role="presentation" className="relative" style={{ height: rows.length * ROW_HEIGHT_PX }}>
        {rows.slice(first, last).map(({ entry, field, isOpen, level }, offset) => {
          // The map counts from the start of the slice; positions, ids and clicks need the index
          // in the whole list.
          const index = first + offset
          const isFolder = entry.kind === 'directory'
          return (
            // biome-ignore lint/a11y/useFocusableInteractive: the tree has the focus and names its active row
            // biome-ignore lint/a11y/useKeyWithClickEvents: the tree takes the keys
            <div
              key={entry.path}
              id={`${idPrefix}${index}`}
              role="treeitem"
              aria-expanded={isFolder && !field ? isOpen : undefined}
              aria-level={level}
              aria-selected={selected.has(entry.path)}
              data-active={index === activeIndex}
              className={cn(
                'absolute inset-x-1 flex select-none items-center gap-1.5 rounded-md pr-2 hover:bg-muted/60',
                'aria-selected:bg-accent aria-selected:text-accent-foreground',
                'group-focus-visible:data-[active=true]:outline-2 group-focus-visible:data-[active=true]:outline-ring group-focus-visible:data-[active=true]:-outline-offset-2',
              )}
              style={{ top: index * ROW_HEIGHT_PX, height: ROW_HEIGHT_PX, paddingLeft: level * 16 - 10 }}
              onClick={event => !field && onRowClick(event, index)}
            >
              <ChevronRightIcon
                aria-hidden
                className={cn(
                  'size-3.5 shrink-0 text-muted-foreground transition-transform duration-100',
                  (!isFolder || field) && 'opacity-0',
                  isOpen && 'rotate-90',
                )}
                onClick={event => {
                  // On a folder with onToggle, the click must not reach the row as well, or it
                  // would also be taken as choosing it. In other cases it bubbles to the row.
                  if (!onToggle || !isFolder) return
                  event.stopPropagation()
                  onToggle(entry.path)
                }}
              />
              {isFolder ? (
                <FolderImage />
              ) : (
                <FileIcon className="size-4 shrink-0" name={entry.name} fileType={entry.fileType} />
              )}
              {field ?? (
                <span className="truncate" dir="auto" title={entry.name}>
                  {entry.name}
                </span>
              )}
            </div>
          )
        })}
      </div>
    </div>
  )
}

const SKELETON_WIDTHS = ['w-2/5', 'w-3/5', 'w-1/2', 'w-1/3', 'w-3/5', 'w-2/5']

export function FileTreeSkeleton() {
  return (
    <div aria-busy="true" className="flex flex-col gap-3 p-3">
      {SKELETON_WIDTHS.map((width, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change
        <Skeleton key={index} className={width} />
      ))}
    </div>
  )
}
