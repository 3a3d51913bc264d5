import { useEffect } from 'react'
import {
  multiTableSelectionContextId,
  multiTableSelectionContextItem,
} from '../../shared/chat-context/index.ts'
import { useOptionalWorkspaceChat } from '../workspace/workspace-chat.tsx'
import { selectedRecordCount, selectionReport, type TableSelection } from './selection-report.ts'
import { setMultiTableSelection } from './table-selections.ts'

/** How many of the selected records the chat lists. */
const LISTED_RECORDS = 50

/** Offers what is selected in a table to the chat, and to the tools of agents. */
export function useTableSelectionInChat(tableId: string): (selection: TableSelection) => void {
  const offer = useOptionalWorkspaceChat(chat => chat?.setMultiTableSelectionContext)
  const contextId = multiTableSelectionContextId(tableId)
  useEffect(() => () => offer?.(null, contextId), [contextId, offer])
  return selection => {
    setMultiTableSelection(tableId, selection)
    const item = multiTableSelectionContextItem({
      ...selectionReport(selection, tableId, LISTED_RECORDS),
      recordCount: selectedRecordCount(selection),
      tableId,
      tableTitle: selection.document.title,
    })
    offer?.(item ?? null, contextId)
  }
}
