/*
 * Puts the keyboard on the first cell of a table whose records are all still blank, once the table
 * is ready and its tab is no longer being renamed.
 */
import { type RefObject, useLayoutEffect } from 'react'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { useWorkspace } from '../workspace/workspace-store.ts'
import type { TableSession } from './table-session.ts'

/** Whoever has named a new table fills it. Nobody else loses the keyboard to it. */
export function useNewTableFocus(
  frame: RefObject<HTMLElement | null>,
  { id }: WorkspaceTab,
  session: TableSession,
  isReady: boolean,
): void {
  const isBeingNamed = useWorkspace(workspace => workspace?.renameRequest?.id === id)
  useLayoutEffect(() => {
    if (!isReady || isBeingNamed || document.activeElement !== document.body) return
    // `every` also holds for a table without rows; while there is no document the result is
    // undefined and nothing is focused.
    const isNew = session.document.get()?.rows.every(({ cells }) => Object.keys(cells).length === 0)
    if (isNew) frame.current?.querySelector<HTMLElement>('[data-multi-table-cell]')?.focus()
  }, [frame, isBeingNamed, isReady, session])
}
