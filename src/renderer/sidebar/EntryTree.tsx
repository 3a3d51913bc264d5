/*
 * Draws the rows it is given as a tree, limited to those in view, and turns what happens on them
 * into calls on the panel. SidebarTree reports clicks and keys by row id, which is looked up in an
 * index built from the rows; an id that is no longer listed is ignored. The panel's state decides
 * which row is renamed, has its menu open or is to be revealed. Selection and expansion belong to
 * the parent, which passes them in and gets the changes back.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useStoreValue } from '../base/value-store.ts'
import { isMac } from '../controls/is-mac.ts'
import { SidebarTree } from '../controls/tree/SidebarTree.tsx'
import { toggleIdInList } from '../controls/tree/tree-selection.ts'
import { fileStatusesFromChatScopes, fileTreeEntryStatus } from '../icons/agent-status.ts'
import { agentStatuses } from '../workspace/agent-statuses.ts'
import type { EntryRow } from './entry-rows.ts'
import { FILE_ROW_HEIGHT, FileRow } from './FileRow.tsx'
import { FILE_ROW_ATTRIBUTE } from './file-drag.ts'
import type { FilesPanel } from './files-panel.ts'
import { useSidebarStyle } from './sidebar-appearance.ts'
import { useRowsInView } from './use-rows-in-view.ts'

export interface EntryTreeProps {
  activePath: string | undefined
  /** Stands below the rows. */
  children?: ReactNode
  label: string
  onSelect: (paths: string[]) => void
  onToggle: (row: EntryRow) => void
  panel: FilesPanel
  rows: readonly EntryRow[]
  selectedIds: readonly string[]
}

/** Files and folders as a tree. Only what is in view is drawn: one folder may hold thousands. */
export function EntryTree({
  activePath,
  children,
  label,
  onSelect,
  onToggle,
  panel,
  rows,
  selectedIds,
}: EntryTreeProps) {
  const { dezItems } = useSidebarStyle()
  // Distance from one row's top to the next, so row i stands at i × pitch. With a gap of 2, ten
  // rows are 10 × 32 − 2 = 318 px high, as no gap follows the last one.
  const pitch = FILE_ROW_HEIGHT + dezItems.gap
  const { list, range, scrollTo } = useRowsInView(pitch)
  const { menuRow, renamingRow, revealedRow } = useStoreValue(panel.state)
  const { failures, loading } = useStoreValue(panel.tree.state)
  const scopes = useStoreValue(agentStatuses, statuses => statuses.scopes)
  const statusByFilePath = useMemo(() => fileStatusesFromChatScopes(scopes), [scopes])
  const indexById = useMemo(() => new Map(rows.map((row, index) => [row.id, index])), [rows])
  const selected = useMemo(() => new Set(selectedIds), [selectedIds])

  /** Tab leads to the row that had the focus last. It is always drawn, or scrolling would take the focus away. */
  const [focusedId, setFocusedId] = useState<string>()
  // The row being renamed comes first, then the last focused one, then the open file, then the
  // first row. An id that is no longer listed falls through to the open file.
  const tabStop = indexById.get(renamingRow?.id ?? focusedId ?? '') ?? indexById.get(activePath ?? '') ?? 0
  // Counted from the slice and not from the range itself, so a range reaching past the end yields
  // no index without a row.
  const inView = rows.slice(range.start, range.end).map((_, offset) => range.start + offset)
  const isTabStopInView = tabStop >= range.start && tabStop < range.end
  // With rows 40 to 59 in view and the tab stop at 3, this gives 3, 40, …, 59. Sorting keeps the
  // elements in the order of the rows when the tab stop lies below the view.
  const drawn = isTabStopInView || rows.length === 0 ? inView : [...inView, tabStop].sort((a, b) => a - b)

  // Starts with the present value, so a row revealed before this tree was mounted is not revealed
  // again.
  const lastRevealed = useRef(revealedRow)
  // Runs after every render, as the wanted row may be listed later than it is asked for. Until it
  // has an index nothing is marked as done; afterwards the same request object is not answered
  // twice.
  useEffect(() => {
    const index = revealedRow && indexById.get(revealedRow.id)
    if (index === undefined || lastRevealed.current === revealedRow) return
    lastRevealed.current = revealedRow
    const { id, takesKeyboard } = revealedRow!
    // React can't flush from inside an effect, hence the microtask. The flush draws the row before
    // it is looked up; otherwise a row far out of view would have no element to focus.
    queueMicrotask(() => {
      flushSync(() => {
        scrollTo(index)
        setFocusedId(id)
      })
      if (!takesKeyboard) return
      const row = list.current?.querySelector<HTMLElement>(`[${FILE_ROW_ATTRIBUTE}="${CSS.escape(id)}"]`)
      row?.focus({ preventScroll: true })
    })
  })

  const rowOf = (id: string): EntryRow | undefined => rows[indexById.get(id) ?? -1]
  const withRow = (act: (row: EntryRow) => void) => (id: string) => {
    const row = rowOf(id)
    if (row) act(row)
  }
  return (
    <SidebarTree
      className="grow [--task-tree-row-gap:var(--dez-sidebar-row-gap,2px)]"
      label={label}
      rowAttribute={FILE_ROW_ATTRIBUTE}
      rows={rows}
      selectedIds={selectedIds}
      onContextMenu={(id, event) => {
        // Preventing the default also tells the surrounding panel that a row has answered, so it
        // doesn't open the menu of the empty space.
        const row = rowOf(id)
        if (!row) return
        event.preventDefault()
        // On a Mac, Control and a click is what Control is elsewhere.
        if (event.ctrlKey && !event.metaKey && isMac) {
          onSelect(toggleIdInList(selectedIds, id))
        } else panel.openMenu(event, row)
      }}
      onDelete={withRow(row => void panel.delete(panel.targetsOf(row)))}
      onFocus={event => {
        // Focus may land on something inside a row, such as its rename field, so the row is
        // searched upwards.
        const id = event.target.closest(`[${FILE_ROW_ATTRIBUTE}]`)?.getAttribute(FILE_ROW_ATTRIBUTE)
        const row = id ? rowOf(id) : undefined
        if (!row) return
        setFocusedId(row.id)
        panel.visit(row.entry)
      }}
      onRename={withRow(row => panel.rename(row))}
      onReveal={id => {
        // Flushed so that the row is already drawn when the caller goes on.
        const index = indexById.get(id)
        if (index !== undefined) flushSync(() => scrollTo(index))
      }}
      onSelect={({ selectedIds }) => onSelect(selectedIds)}
      onToggle={withRow(onToggle)}
      onVisit={withRow(({ entry }) => panel.open(entry))}
    >
      <div
        ref={list}
        className="relative shrink-0"
        style={{ height: Math.max(0, rows.length * pitch - dezItems.gap) }}
      >
        {drawn.map(index => {
          const row = rows[index]!
          const { entry, id, isExpanded = false } = row
          return (
            <FileRow
              key={id}
              agentStatus={fileTreeEntryStatus({ entry, isExpanded, statusByFilePath })}
              isCurrent={entry.kind === 'file' && entry.path === activePath}
              isLast={index === rows.length - 1}
              isLoading={loading.has(entry.path)}
              isMenuOpen={id === menuRow}
              isRenaming={id === renamingRow?.id}
              isSelected={selected.has(id)}
              isTabStop={index === tabStop}
              panel={panel}
              problem={failures.get(entry.path)}
              row={row}
              top={index * pitch}
            />
          )
        })}
      </div>
      {children}
    </SidebarTree>
  )
}
