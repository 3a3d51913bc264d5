import { useEffect, useState } from 'react'
import {
  multiTableSelectionContextId,
  multiTableSelectionContextItem,
} from '../../shared/chat-context/index.ts'
import { Spinner } from '../controls/spinner.tsx'
import { useStoreValue } from '../controls/value-store.ts'
import { LoadFailure, SaveFailure } from '../surface/ResourceFailure.tsx'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { useResource } from '../surface/use-resource.ts'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'
import { useOptionalWorkspaceChat } from '../workspace/workspace-chat.tsx'
import { MultiTableEditor } from './MultiTableEditor.tsx'
import { selectedRecordCount, selectionReport, type TableSelection } from './selection-report.ts'
import { setMultiTableSelection } from './table-selections.ts'
import { TableSession } from './table-session.ts'

/** A Task of kind `multi-table`: one table, saved while it is edited. */
export function MultiTableSurface({ active, tab }: Pick<SurfaceProps, 'active' | 'tab'>) {
  const [session] = useState(() => new TableSession(tab))
  const { status } = useResource(session.resource, { active, tab })
  const document = useStoreValue(session.document)
  useEffect(() => session.followTask(tab), [session, tab])
  const selectInChat = useChatSelection(tab.id)
  const isReady = status === 'ready'

  return (
    <>
      <WorkspaceTabHeader tab={tab} />
      <SaveFailure session={session.resource} />
      {status === 'error' && <LoadFailure session={session.resource} />}
      {status === 'loading' && !document && (
        <div className="flex flex-1 animate-fade-in items-center justify-center text-muted-foreground [animation-delay:300ms] [animation-fill-mode:both]">
          <Spinner aria-label="Loading table" />
        </div>
      )}
      {document && status !== 'error' && (
        <div aria-busy={!isReady} className="min-h-0 flex-1" inert={!isReady}>
          <MultiTableEditor
            active={active && isReady}
            canManageViews
            document={document}
            loaded
            saveDocument={async () => {
              await session.resource.save()
              return true
            }}
            selectionKey={tab.id}
            setDocument={session.setDocument}
            title={document.title}
            onCellOpen={session.holdCell}
            onSelectionChange={selectInChat}
            onTitleChange={session.announceTitle}
            onTitleCommit={session.commitTitle}
          />
        </div>
      )}
    </>
  )
}

/** How many of the selected records the chat lists. */
const LISTED_RECORDS = 50

/** Offers what is selected to the chat, and to the tools of agents. */
function useChatSelection(tabId: string): (selection: TableSelection) => void {
  const offer = useOptionalWorkspaceChat(chat => chat?.setMultiTableSelectionContext)
  const contextId = multiTableSelectionContextId(tabId)
  useEffect(() => () => offer?.(null, contextId), [contextId, offer])
  return selection => {
    setMultiTableSelection(tabId, selection)
    const { document } = selection
    const item = multiTableSelectionContextItem({
      ...selectionReport(selection, tabId, LISTED_RECORDS),
      recordCount: selectedRecordCount(selection),
      tableId: tabId,
      tableTitle: document.title,
    })
    offer?.(item ?? null, contextId)
  }
}
