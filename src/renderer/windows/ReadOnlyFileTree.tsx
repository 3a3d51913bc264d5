/*
 * Draws a folder's contents as a tree with multiple selection by mouse and keyboard. It keeps the
 * open folders, the active row and the start of a range itself, while the selection belongs to the
 * parent. Clicks and keys both go through `select`, which works out the new selection from the
 * visible rows and reports it.
 */
import { type KeyboardEvent, type MouseEvent, useMemo, useRef, useState } from 'react'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { FileTreeRows, treeKeyAction, visibleRows } from './FileTreeRows.tsx'

export interface ReadOnlyFileTreeProps {
  'aria-label': string
  className?: string
  /** Shows what lies in the folders without asking to open them. */
  expandAll: boolean
  /**
   * Receives the whole new selection, not the difference, and the parent has to pass it back as
   * `selection`.
   */
  onSelectionChange: (paths: string[]) => void
  /**
   * Only its children are drawn, not the folder itself.
   */
  root: WorkspaceTreeEntry
  selection: readonly string[]
}

/** The files of a folder, to choose from. */
export function ReadOnlyFileTree({
  'aria-label': label,
  className,
  expandAll,
  onSelectionChange,
  root,
  selection,
}: ReadOnlyFileTreeProps) {
  // Two memories: what the user opened stays open when a search, which opens everything, is over.
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set())
  // Consulted only under expandAll, where a path missing from the set counts as open.
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set())
  // Kept as a path, since a row's index shifts when folders open or a search changes the rows.
  const [activePath, setActivePath] = useState<string>()
  const rangeStart = useRef<string>(undefined)

  const isOpen = (path: string) => (expandAll ? !closed.has(path) : opened.has(path))
  // biome-ignore lint/correctness/useExhaustiveDependencies: isOpen is made of the three that are named
  const rows = useMemo(() => visibleRows(root.children ?? [], isOpen), [root, opened, closed, expandAll])
  const selected = new Set(selection)
  const activeIndex = rows.findIndex(({ entry }) => entry.path === activePath)

  // Flips the path in the set now in force: `delete` returns false if the path was absent, and
  // then it is added. The set is copied because React and the memo notice only a new object.
  function toggleFolder(path: string) {
    const change = expandAll ? setClosed : setOpened
    change(previous => {
      const next = new Set(previous)
      if (!next.delete(path)) next.add(path)
      return next
    })
  }

  // Range wins over toggle. A range leaves its start in place: from row 2, Shift to row 5 selects
  // 2 to 5, and Shift to row 0 then selects 0 to 2. If the start is no longer visible, -1 is
  // replaced by the target and that row alone is selected.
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
    // A plain click on a folder selects it and also flips it. With a modifier key it only selects.
    if (entry.kind === 'directory' && !how.range && !how.toggle) toggleFolder(entry.path)
  }

  // Ctrl or Cmd moves the active row without selecting, so Space can then add or remove single
  // rows. With no active row the index is -1, and `select` ignores it.
  function handleKey(event: KeyboardEvent) {
    const action = treeKeyAction(event.key, rows, activeIndex)
    if (event.key === ' ') select(activeIndex, { range: false, toggle: true })
    else if (!action) return
    else if ('toggle' in action) toggleFolder(action.toggle)
    else if (event.ctrlKey || event.metaKey) setActivePath(rows[action.goTo]?.entry.path)
    else
      select(action.goTo, {
        range: event.shiftKey && /^(?:Arrow(?:Up|Down)|Home|End)$/.test(event.key),
        toggle: false,
      })
    event.preventDefault()
  }

  return (
    <FileTreeRows
      aria-label={label}
      activeIndex={activeIndex}
      className={className}
      isMultiple
      rows={rows}
      selected={selected}
      onKeyDown={handleKey}
      onRowClick={clickRow}
    />
  )
}
