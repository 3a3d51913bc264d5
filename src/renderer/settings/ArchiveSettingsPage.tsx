/*
 * Lists archived chats and closed Tasks by project, and restores or deletes them. `loadArchive`
 * fills `lists`, `groupArchive` narrows them by the search text, and each group becomes a
 * `ProjectArchive` whose rows are drawn by `ArchiveList`. Restoring starts at once, while a
 * deletion is first put into `deletion`, which opens the dialog, and runs when confirmed there.
 * These actions go through `run`, which owns the busy flag and both messages, and an entry leaves
 * `lists` only after its call has succeeded.
 */
import { Trash2Icon } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { TabKind } from '../../shared/workspace-record.ts'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '../controls/alert-dialog.tsx'
import { BrandLogo } from '../controls/brand-logo.tsx'
import { Button } from '../controls/button.tsx'
import { Card } from '../controls/card.tsx'
import { cn } from '../controls/cn.ts'
import { useFocusInList } from '../controls/use-focus-in-list.ts'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'
import { useWorkspace } from '../workspace/workspace-store.ts'
import { ArchiveList } from './ArchiveList.tsx'
import {
  deleteArchivedChat,
  deleteClosedTask,
  loadArchive,
  restoreArchivedChat,
  restoreClosedTask,
} from './archive.ts'
import {
  type ArchiveDeletion,
  type ArchivedChat,
  type ArchiveGroup,
  type ArchiveLists,
  archivedAt,
  archivedKindName,
  archiveGroupCounts,
  type ClosedTask,
  deletionTexts,
  expiryText,
  groupArchive,
} from './archive-entries.ts'
import { SETTINGS_CARD_CLASS, SettingsHeader } from './SettingsRow.tsx'
import { SettingsSearch } from './SettingsSearch.tsx'

/**
 * Shown for a load that failed outright and for one that brought only a part. In the second case
 * the entries that did arrive are listed below it.
 */
const LOAD_FAILURE = 'Archive could not be loaded. Try again shortly.'
const EMPTY: ArchiveLists = { chats: [], tasks: [] }

const timeFormat = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })
/**
 * A time that can't be parsed is shown as it was stored: `Date.parse` gives NaN for it, and
 * `format` would throw a RangeError on such a date and take the page down.
 */
const shownTime = (time: string) => (Date.parse(time) ? timeFormat.format(new Date(time)) : time)

/** Archived chats and closed Tasks of all projects, to bring back or to delete for good. */
export function ArchiveSettingsPage() {
  const currentWorkspacePath = useWorkspace(workspace => workspace?.rootPath)
  const [lists, setLists] = useState(EMPTY)
  const [isLoading, setLoading] = useState(true)
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  const [notice, setNotice] = useState<string>()
  const [query, setQuery] = useState('')
  const [deletion, setDeletion] = useState<ArchiveDeletion>()
  const focusInList = useFocusInList<HTMLDivElement>()

  // Loads again whenever the workspace path changes. A failure is turned into an empty, partial
  // result before `then`, so one handler sets the lists, the error and the loading flag for both
  // outcomes.
  useEffect(() => {
    let isCurrent = true
    setLoading(true)
    setError(undefined)
    loadArchive(currentWorkspacePath)
      .catch(failure => {
        console.warn('Failed to load the archive.', failure)
        // The empty lists matter after a change of workspace: they replace the entries of the load
        // before, which would otherwise stay under the error.
        return { ...EMPTY, isPartial: true }
      })
      .then(({ isPartial, ...loaded }) => {
        // An answer that arrives after the path has changed, or after the page has closed, is
        // dropped. Otherwise a slow early load could overwrite a later one.
        if (!isCurrent) return
        setLists(loaded)
        setError(isPartial ? LOAD_FAILURE : undefined)
        setLoading(false)
      })
    return () => {
      isCurrent = false
    }
  }, [currentWorkspacePath])

  // Wraps one action at a time: both messages are cleared, the buttons are disabled through
  // `isBusy`, and `work` returns the notice to show, or undefined for none. If it throws, the user
  // sees `failure` and the reason goes to the console. The promise doesn't reject on a failed
  // action, which is why callers can drop it with `void`.
  async function run(work: () => Promise<string | undefined>, failure: string) {
    setBusy(true)
    setError(undefined)
    setNotice(undefined)
    try {
      setNotice(await work())
    } catch (reason) {
      console.warn(failure, reason)
      setError(failure)
    } finally {
      setBusy(false)
    }
  }

  // Entries are compared by reference, so callers must pass the very objects held in `lists`; a
  // copy with the same id would stay in the list. The updater form starts from the latest lists,
  // not from those of the render that began the action.
  const withoutChats = (gone: readonly ArchivedChat[]) =>
    setLists(current => ({ ...current, chats: current.chats.filter(chat => !gone.includes(chat)) }))
  const withoutTask = (gone: ClosedTask) =>
    setLists(current => ({ ...current, tasks: current.tasks.filter(task => task !== gone) }))

  function restoreChat(chat: ArchivedChat) {
    // Only the failure text depends on this; both kinds are restored by the same call.
    const what = chat.conversation.archivedWorkspace ? 'Agent Session' : 'chat'
    void run(async () => {
      // The row goes only after this has succeeded. If it throws, the next line is skipped and the
      // chat stays listed for another try.
      await restoreArchivedChat(chat)
      withoutChats([chat])
      return `Restored ${chat.conversation.title}.`
    }, `This ${what} could not be restored. Reload and try again.`)
  }

  function restoreTask(task: ClosedTask) {
    void run(async () => {
      await restoreClosedTask(task)
      withoutTask(task)
      return `Restored ${task.title}.`
    }, 'This Task could not be restored. Try again shortly.')
  }

  async function deleteAllChats(): Promise<string> {
    // These are all the loaded chats, not just those that match the search, in line with the count
    // the dialog was given.
    const { chats } = lists
    // `allSettled` lets the other deletions finish when one fails, and keeps the results in the
    // order of `chats`, so the index links each result to its chat. With five chats and two
    // rejections, three leave the list and the notice reads "Deleted 3 archived chats. 2 failed."
    // Rejected deletions are counted here and don't reach the catch in `run`.
    const results = await Promise.allSettled(chats.map(deleteArchivedChat))
    const deleted = chats.filter((_, index) => results[index]?.status === 'fulfilled')
    withoutChats(deleted)
    const noun = deleted.length === 1 ? 'chat' : 'chats'
    return `Deleted ${deleted.length} archived ${noun}. ${chats.length - deleted.length} failed.`
  }

  // Runs what the dialog confirmed. The kind decides which call is made and which entries leave
  // the list: "all" takes the chats and no Tasks, "entry" one chat, and what remains is one closed
  // Task.
  function deleteForGood(confirmed: ArchiveDeletion) {
    if (confirmed.kind === 'all') {
      void run(deleteAllChats, 'The archived chats could not be deleted. Try again shortly.')
    } else if (confirmed.kind === 'entry') {
      void run(async () => {
        await deleteArchivedChat(confirmed.chat)
        withoutChats([confirmed.chat])
        // No notice for a single chat: its row disappearing is the only sign of success.
        return undefined
      }, 'This archived chat could not be deleted. Try again shortly.')
    } else {
      void run(async () => {
        await deleteClosedTask(confirmed.task)
        withoutTask(confirmed.task)
        return `Deleted ${confirmed.task.title} permanently.`
      }, 'This Task could not be deleted. Try again shortly.')
    }
  }

  const groups = groupArchive(lists, query)
  return (
    <div {...focusInList}>
      <SettingsHeader title="Archive">
        {lists.chats.length > 0 && (
          <Button
            disabled={isBusy}
            variant="outline"
            onClick={() => setDeletion({ count: lists.chats.length, kind: 'all' })}
          >
            Delete all chats
          </Button>
        )}
      </SettingsHeader>
      <SettingsSearch
        aria-label="Search Archive"
        placeholder="Search Archive"
        value={query}
        onChange={setQuery}
      />
      {error && (
        <p className="mt-4 text-destructive" role="alert">
          {error}
        </p>
      )}
      {/* It has its line in advance: the list would go away from under the pointer that restores one after the other. */}
      <p aria-live="polite" className="mt-4 min-h-[1lh] text-muted-foreground">
        {notice}
      </p>
      {isLoading && <p className="mt-6 text-muted-foreground">Loading Archive…</p>}
      {!isLoading && !error && groups.length === 0 && <NothingArchived />}
      {groups.map(group => (
        <ProjectArchive
          key={group.projectId}
          group={group}
          isBusy={isBusy}
          onDelete={setDeletion}
          onRestoreChat={restoreChat}
          onRestoreTask={restoreTask}
        />
      ))}
      <DeletionDialog
        deletion={deletion}
        isBusy={isBusy}
        onClose={() => setDeletion(undefined)}
        onConfirm={deleteForGood}
      />
    </div>
  )
}

/**
 * Appears only when loading has ended without an error, since after a failed load an empty list
 * doesn't prove that nothing is archived.
 */
function NothingArchived() {
  return (
    <Card className={cn(SETTINGS_CARD_CLASS, 'mt-6')}>
      <div className="flex flex-col gap-1 px-4 py-8 text-center">
        <h2 className="font-medium">Nothing archived yet</h2>
        <p className="mx-auto max-w-sm text-muted-foreground">
          Archived chats and closed Tasks that still hold content appear here until you restore or delete
          them.
        </p>
      </div>
    </Card>
  )
}

function ProjectArchive({
  group,
  isBusy,
  onDelete,
  onRestoreChat,
  onRestoreTask,
}: {
  group: ArchiveGroup
  isBusy: boolean
  onDelete: (deletion: ArchiveDeletion) => void
  onRestoreChat: (chat: ArchivedChat) => void
  onRestoreTask: (task: ClosedTask) => void
}) {
  // Chats and Tasks are brought into one shape and one array, chats first, because `ArchiveList`
  // knows its rows only by index. The index it passes to `keyOf` and to the row function must
  // point into this same array.
  const rows = [
    ...group.chats.map((chat): ArchiveRowContent => {
      const { id, title } = chat.conversation
      return {
        deleteLabel: `Delete archived chat ${title}`,
        details: `Archived ${shownTime(archivedAt(chat))}`,
        id,
        kind: 'agent',
        title,
        // Only asks for the deletion: it opens the page's dialog, and nothing is removed yet.
        onDelete: () => onDelete({ chat, kind: 'entry' }),
        onRestore: () => onRestoreChat(chat),
      }
    }),
    ...group.tasks.map((task): ArchiveRowContent => {
      // The count appears only for more than one member. A group of three reads: kind, "3 Tasks",
      // closing time, expiry, joined by dots. A single Task has the same line without the count.
      const details = [
        archivedKindName(task.kind),
        ...(task.memberCount > 1 ? [`${task.memberCount} Tasks`] : []),
        `Closed ${shownTime(task.closedAt)}`,
        expiryText(task.expiresAt),
      ]
      // The id joins the closing time with the id of the group or, without a group, of the tab, so
      // the same tab closed at two different times gives two ids.
      return {
        deleteLabel: `Delete closed Task ${task.title}`,
        details: details.join(' · '),
        id: `${task.closedAt} ${task.draft.groupSnapshot?.id ?? task.draft.tab?.id}`,
        kind: task.kind,
        title: task.title,
        onDelete: () => onDelete({ kind: 'task', task }),
        onRestore: () => onRestoreTask(task),
      }
    }),
  ]
  return (
    <section aria-label={group.projectTitle} className="mt-7">
      <div className="mb-2 flex items-baseline justify-between gap-4">
        <h2 className="truncate font-medium">{group.projectTitle}</h2>
        <span className="shrink-0 text-muted-foreground text-xs">{archiveGroupCounts(group)}</span>
      </div>
      <Card className={SETTINGS_CARD_CLASS}>
        <ArchiveList count={rows.length} keyOf={index => rows[index]!.id}>
          {index => <ArchiveRow isBusy={isBusy} {...rows[index]!} />}
        </ArchiveList>
      </Card>
    </section>
  )
}

interface ArchiveRowContent {
  deleteLabel: string
  details: string
  /**
   * Serves as the React key and as the mark of the row that last had the keyboard. It must be
   * unique within the project and stay the same between renders; an index would pass to the next
   * entry once a row above is removed.
   */
  id: string
  kind: TabKind
  title: string
  onDelete: () => void
  onRestore: () => void
}

function ArchiveRow({
  deleteLabel,
  details,
  isBusy,
  kind,
  onDelete,
  onRestore,
  title,
}: Omit<ArchiveRowContent, 'id'> & { isBusy: boolean }) {
  // The capital letter is needed: JSX would take a lower-case name for an HTML element.
  const Icon = TASK_KIND_LOOKS[kind].icon
  return (
    <>
      <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <p className="truncate text-left" dir="auto" title={title}>
          {title || 'Untitled'}
        </p>
        <p className="truncate text-muted-foreground text-xs" title={details}>
          {details}
        </p>
      </div>
      <Button disabled={isBusy} variant="outline" onClick={onRestore}>
        Restore
      </Button>
      <Button
        aria-label={deleteLabel}
        disabled={isBusy}
        size="icon"
        title={deleteLabel}
        variant="ghost"
        onClick={onDelete}
      >
        <Trash2Icon />
      </Button>
    </>
  )
}

/**
 * `deletion` alone decides whether the dialog is open and what is confirmed, while `shown` only
 * supplies the texts. A click on the action during the fade-out finds `deletion` undefined and
 * does nothing.
 */
function DeletionDialog({
  deletion,
  isBusy,
  onClose,
  onConfirm,
}: {
  deletion: ArchiveDeletion | undefined
  isBusy: boolean
  onClose: () => void
  onConfirm: (deletion: ArchiveDeletion) => void
}) {
  // The text stays while the dialog fades out.
  const [shown, setShown] = useState(deletion)
  // Setting state while rendering makes React render again at once, so the new texts are there
  // when the dialog opens; an effect could show the old ones for a moment. The comparison ends the
  // loop, and an undefined `deletion` leaves the last one in place.
  if (deletion && deletion !== shown) setShown(deletion)
  const texts = shown && deletionTexts(shown)
  return (
    <AlertDialog open={deletion !== undefined} onOpenChange={open => !open && onClose()}>
      <AlertDialogContent className="max-w-md">
        <BrandLogo aria-hidden className="h-6 self-start" />
        <AlertDialogHeader>
          <AlertDialogTitle>{texts?.title}</AlertDialogTitle>
          <AlertDialogDescription>{texts?.description}</AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isBusy}>Cancel</AlertDialogCancel>
          <AlertDialogAction
            disabled={isBusy}
            variant="destructive"
            onClick={() => deletion && onConfirm(deletion)}
          >
            {texts?.action}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
