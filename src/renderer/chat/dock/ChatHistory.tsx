import { ArchiveIcon, EllipsisIcon, Trash2Icon } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import type { SavedConversation } from '../../../shared/conversation.ts'
import type { ChatScopeKey } from '../../../shared/tasks/chat-scope.ts'
import { useStoreValue } from '../../base/value-store.ts'
import { Button } from '../../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { Spinner } from '../../controls/spinner.tsx'
import { useFocusInList } from '../../controls/use-focus-in-list.ts'
import { useFileIndex } from '../../files/file-index.ts'
import { AgentStatusIndicator } from '../../icons/AgentStatus.tsx'
import { type OpenWorkspace, useWorkspace } from '../../workspace/workspace-store.ts'
import { isUnread, UNREAD_SUFFIX } from './ChatTabs.tsx'
import { type ConversationOwner, conversationHistoryOwner, standsBeside } from './page-scopes.ts'
import type { SideChats } from './side-chats.ts'

/** More rows are drawn when the user gets near their end: there may be hundreds. */
const ROWS_AT_ONCE = 60
const shownTime = new Intl.DateTimeFormat('en-US', { dateStyle: 'medium', timeStyle: 'short' })

interface HistoryRow {
  conversation: SavedConversation
  isOwn: boolean
  owner?: ConversationOwner
}

const NO_RECORDS = { groups: [], tabs: [] }
const selectAll = (workspace: OpenWorkspace | null | undefined) => workspace

/** All conversations of the project: those of the page first. */
export function ChatHistory({
  chats,
  onDone,
  scope,
  workspacePath,
}: {
  chats: SideChats
  onDone: () => void
  scope: ChatScopeKey
  workspacePath: string
}) {
  useEffect(() => chats.refresh(), [chats])
  const listed = useStoreValue(chats.state, state => state.listed)
  const records = useWorkspace(selectAll) ?? NO_RECORDS
  const files = useFileIndex(workspacePath, true)
  const [shown, setShown] = useState(ROWS_AT_ONCE)
  const focusInList = useFocusInList<HTMLDivElement>()
  const rows = useMemo(() => {
    const paths = files && new Set(files.map(({ path }) => path))
    // Until the files are listed, none counts as gone.
    const fileExists = (path: string) => paths?.has(path) ?? true
    const all = listed?.map((conversation): HistoryRow => {
      const isOwn = standsBeside(conversation, scope, records)
      const owner = isOwn ? undefined : conversationHistoryOwner(conversation, records, fileExists)
      return { conversation, isOwn, owner }
    })
    return all && [...all.filter(row => row.isOwn), ...all.filter(row => !row.isOwn)]
  }, [files, listed, records, scope])

  if (!rows) {
    return (
      <div className="flex flex-1 items-center justify-center text-muted-foreground">
        <Spinner />
      </div>
    )
  }
  if (rows.length === 0) {
    return (
      <p className="flex flex-1 items-center justify-center p-8 text-center text-muted-foreground">
        The current project has no conversation history yet
      </p>
    )
  }

  const open = ({ conversation, isOwn }: HistoryRow) => {
    onDone()
    if (!isOwn) return chats.leadTo(conversation)
    chats.open(scope, conversation.id)
  }
  const remove = async (id: string) => {
    const isShown = chats.chatBeside(scope).id === id
    if (!(await chats.remove(id)) || !isShown) return
    onDone()
  }
  const ownCount = rows.filter(row => row.isOwn).length
  const visible = rows.slice(0, shown)
  const section = (title: string, part: HistoryRow[]) =>
    part.length > 0 && (
      <section aria-label={title} className="not-first:border-t py-2">
        <h3 className="px-3 pb-1 font-medium text-muted-foreground text-xs">{title}</h3>
        <ul>
          {part.map(row => (
            <HistoryEntry
              key={row.conversation.id}
              chats={chats}
              row={row}
              scope={scope}
              onOpen={open}
              onRemove={remove}
            />
          ))}
        </ul>
      </section>
    )
  return (
    <div
      {...focusInList}
      className="min-h-0 flex-1 overflow-y-auto"
      onScroll={({ currentTarget: { clientHeight, scrollHeight, scrollTop } }) => {
        if (scrollTop + 2 * clientHeight > scrollHeight && shown < rows.length) setShown(shown + ROWS_AT_ONCE)
      }}
    >
      {section('This task', visible.slice(0, ownCount))}
      {section('Elsewhere in this workspace', visible.slice(ownCount))}
    </div>
  )
}

function HistoryEntry({
  chats,
  onOpen,
  onRemove,
  row,
  scope,
}: {
  chats: SideChats
  onOpen: (row: HistoryRow) => void
  onRemove: (id: string) => Promise<void>
  row: HistoryRow
  scope: ChatScopeKey
}) {
  const {
    conversation: { id, title, updatedAt },
    isOwn,
    owner,
  } = row
  const mark = useStoreValue(chats.state, state => state.marks.get(id))
  const isOpenTab = useStoreValue(chats.state, state => state.panels.get(scope)?.tabs.includes(id) ?? false)
  const isGone = !isOwn && !owner
  const time = Date.parse(updatedAt) ? shownTime.format(new Date(updatedAt)) : updatedAt
  const place = isOwn ? '' : `${owner?.label ?? 'No longer available'} · `
  const name = [
    mark?.title ?? title,
    isUnread(mark) ? UNREAD_SUFFIX : '',
    isGone ? ', unavailable because what it belonged to is gone' : '',
  ].join('')
  return (
    <li className="group/row relative flex items-center px-1.5">
      <button
        type="button"
        aria-label={name}
        className="focus-ring flex min-w-0 flex-1 items-center gap-2 rounded-md py-1.5 pr-8 pl-1.5 text-left hover:bg-accent disabled:opacity-50 disabled:hover:bg-transparent"
        disabled={isGone}
        onClick={() => onOpen(row)}
      >
        <span className="min-w-0 flex-1">
          <span className="block truncate" title={title}>
            {mark?.title ?? title}
          </span>
          <span className="block truncate text-muted-foreground text-xs">{place + time}</span>
        </span>
        {mark?.status && (
          <span title={mark.status === 'running' ? 'Agent is running' : 'Unread Agent output'}>
            <AgentStatusIndicator status={mark.status} />
          </span>
        )}
      </button>
      <RowMenu
        canArchive={isOwn && !isOpenTab && mark?.status !== 'running'}
        canDelete={isOwn}
        title={title}
        onArchive={() => void chats.archive(id)}
        onDelete={() => void onRemove(id)}
      />
    </li>
  )
}

function RowMenu({
  canArchive,
  canDelete,
  onArchive,
  onDelete,
  title,
}: {
  canArchive: boolean
  canDelete: boolean
  onArchive: () => void
  onDelete: () => void
  title: string
}) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          aria-label={`Conversation actions ${title}`}
          className="absolute right-2.5 opacity-0 focus-visible:opacity-100 group-hover/row:opacity-100 data-[state=open]:opacity-100"
          size="icon-sm"
          variant="ghost"
        >
          <EllipsisIcon />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem disabled={!canArchive} onSelect={onArchive}>
          <ArchiveIcon />
          Archive
        </DropdownMenuItem>
        <DropdownMenuItem disabled={!canDelete} variant="destructive" onSelect={onDelete}>
          <Trash2Icon />
          Delete
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
