import { ChevronRightIcon, FolderIcon } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, useId, useMemo, useRef, useState } from 'react'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { cn } from '../controls/cn.ts'
import { FileIcon } from '../icons/FileIcon.tsx'

const ROW_HEIGHT_PX = 28
/** Drawn above and below what is seen, so that a quick scroll doesn't show gaps. */
const SPARE_ROWS = 8

interface Row {
  entry: WorkspaceTreeEntry
  level: number
}

function visibleRows(
  entries: readonly WorkspaceTreeEntry[],
  isOpen: (path: string) => boolean,
  level = 1,
): Row[] {
  return entries.flatMap(entry => [
    { entry, level },
    ...(isOpen(entry.path) ? visibleRows(entry.children ?? [], isOpen, level + 1) : []),
  ])
}

export interface ReadOnlyFileTreeProps {
  'aria-label': string
  className?: string
  /** Shows what lies in the folders without asking to open them. */
  expandAll: boolean
  onSelectionChange: (paths: string[]) => void
  root: WorkspaceTreeEntry
  selection: readonly string[]
}

/** The files of a folder, to choose from. Only the rows in sight are drawn: a project may hold thousands. */
export function ReadOnlyFileTree({
  'aria-label': label,
  className,
  expandAll,
  onSelectionChange,
  root,
  selection,
}: ReadOnlyFileTreeProps) {
  const idPrefix = useId()
  // Two memories: what the user opened stays open when a search, which opens everything, is over.
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set())
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set())
  const [activePath, setActivePath] = useState<string>()
  const [scrollTop, setScrollTop] = useState(0)
  const container = useRef<HTMLDivElement>(null)
  const rangeStart = useRef<string>(undefined)

  const isOpen = (path: string) => (expandAll ? !closed.has(path) : opened.has(path))
  // biome-ignore lint/correctness/useExhaustiveDependencies: isOpen is made of the three that are named
  const rows = useMemo(() => visibleRows(root.children ?? [], isOpen), [root, opened, closed, expandAll])
  const selected = new Set(selection)
  const activeIndex = rows.findIndex(({ entry }) => entry.path === activePath)

  const viewHeight = container.current?.clientHeight ?? 240
  const first = Math.max(0, Math.floor(scrollTop / ROW_HEIGHT_PX) - SPARE_ROWS)
  const last = Math.ceil((scrollTop + viewHeight) / ROW_HEIGHT_PX) + SPARE_ROWS

  function toggleFolder(path: string) {
    const change = expandAll ? setClosed : setOpened
    change(previous => {
      const next = new Set(previous)
      if (!next.delete(path)) next.add(path)
      return next
    })
  }

  function select(index: number, how: { range: boolean; toggle: boolean }) {
    const path = rows[index]?.entry.path
    if (path === undefined) return
    setActivePath(path)
    if (how.range) {
      const start = rows.findIndex(({ entry }) => entry.path === rangeStart.current)
      const [from, to] = [Math.min(start === -1 ? index : start, index), Math.max(start, index)]
      onSelectionChange(rows.slice(from, to + 1).map(({ entry }) => entry.path))
      return
    }
    rangeStart.current = path
    if (!how.toggle) onSelectionChange([path])
    else onSelectionChange(selected.has(path) ? selection.filter(one => one !== path) : [...selection, path])
  }

  function clickRow(event: MouseEvent, index: number) {
    const { entry } = rows[index]!
    const how = { range: event.shiftKey, toggle: event.ctrlKey || event.metaKey }
    select(index, how)
    if (entry.kind === 'directory' && !how.range && !how.toggle) toggleFolder(entry.path)
  }

  function activate(index: number, keepsSelection: boolean, range = false) {
    const target = rows[Math.max(0, Math.min(rows.length - 1, index))]
    if (!target) return
    if (keepsSelection) setActivePath(target.entry.path)
    else select(rows.indexOf(target), { range, toggle: false })
    const top = rows.indexOf(target) * ROW_HEIGHT_PX
    const view = container.current
    if (!view) return
    if (top < view.scrollTop) view.scrollTop = top
    else if (top + ROW_HEIGHT_PX > view.scrollTop + view.clientHeight) {
      view.scrollTop = top + ROW_HEIGHT_PX - view.clientHeight
    }
  }

  function handleKey(event: KeyboardEvent) {
    const active = rows[activeIndex]
    const isFolder = active?.entry.kind === 'directory'
    const keepsSelection = event.ctrlKey || event.metaKey
    switch (event.key) {
      case 'ArrowDown':
        activate(activeIndex + 1, keepsSelection, event.shiftKey)
        break
      case 'ArrowUp':
        activate(activeIndex - 1, keepsSelection, event.shiftKey)
        break
      case 'Home':
        activate(0, keepsSelection, event.shiftKey)
        break
      case 'End':
        activate(rows.length - 1, keepsSelection, event.shiftKey)
        break
      case 'ArrowRight':
        if (!active || !isFolder) break
        if (isOpen(active.entry.path)) activate(activeIndex + 1, keepsSelection)
        else toggleFolder(active.entry.path)
        break
      case 'ArrowLeft':
        if (!active) break
        if (isFolder && isOpen(active.entry.path)) toggleFolder(active.entry.path)
        else {
          const parent = rows.findLastIndex((row, index) => index < activeIndex && row.level < active.level)
          if (parent !== -1) activate(parent, keepsSelection)
        }
        break
      case ' ':
        select(activeIndex, { range: false, toggle: true })
        break
      default:
        return
    }
    event.preventDefault()
  }

  return (
    <div
      ref={container}
      role="tree"
      tabIndex={0}
      aria-label={label}
      aria-multiselectable
      aria-activedescendant={activeIndex === -1 ? undefined : `${idPrefix}${activeIndex}`}
      className={cn('group scrollbar-thin focus-ring-inset overflow-y-auto', className)}
      onKeyDown={handleKey}
      onScroll={event => setScrollTop(event.currentTarget.scrollTop)}
    >
      <div role="presentation" className="relative" style={{ height: rows.length * ROW_HEIGHT_PX }}>
        {rows.slice(first, last).map(({ entry, level }, offset) => {
          const index = first + offset
          const isFolder = entry.kind === 'directory'
          return (
            // biome-ignore lint/a11y/useFocusableInteractive: the tree has the focus and names its active row
            // biome-ignore lint/a11y/useKeyWithClickEvents: the tree takes the keys
            <div
              key={entry.path}
              id={`${idPrefix}${index}`}
              role="treeitem"
              aria-expanded={isFolder ? isOpen(entry.path) : undefined}
              aria-level={level}
              aria-selected={selected.has(entry.path)}
              data-active={index === activeIndex}
              className={cn(
                'absolute inset-x-1 flex select-none items-center gap-1.5 rounded-md pr-2 hover:bg-muted/60',
                'aria-selected:bg-accent aria-selected:text-accent-foreground',
                'group-focus-visible:data-[active=true]:outline-2 group-focus-visible:data-[active=true]:outline-ring group-focus-visible:data-[active=true]:-outline-offset-2',
              )}
              style={{ top: index * ROW_HEIGHT_PX, height: ROW_HEIGHT_PX, paddingLeft: level * 16 - 10 }}
              onClick={event => clickRow(event, index)}
            >
              <ChevronRightIcon
                aria-hidden
                className={cn(
                  'size-3.5 shrink-0 text-muted-foreground transition-transform duration-100',
                  !isFolder && 'opacity-0',
                  isFolder && isOpen(entry.path) && 'rotate-90',
                )}
              />
              {isFolder ? (
                <FolderIcon aria-hidden strokeWidth={1.5} className="size-4 shrink-0 text-muted-foreground" />
              ) : (
                <FileIcon className="size-4 shrink-0" name={entry.name} fileType={entry.fileType} />
              )}
              <span className="truncate" dir="auto">
                {entry.name}
              </span>
            </div>
          )
        })}
      </div>
    </div>
  )
}
