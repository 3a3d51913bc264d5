/*
 * Turns a description of what was clicked into blocks of labelled items, with no side effects. A
 * switch on the entry's kind picks a builder; each builder lays out a fixed order of blocks and
 * leaves items or whole blocks out by conditions, and the exported function drops the blocks that
 * stayed empty. The item constants are shared between menus and handed out as they are, so a
 * variation has to be made on a copy.
 */
import { canOpenFile } from './file-types.ts'
import { type CreatableKind, DRAFTABLE_KINDS, TASK_KINDS, TOOL_KINDS } from './tasks/task-kinds.ts'
import type { TabKind, WorkspaceFileType } from './workspace-record.ts'

/**
 * The context menu of the sidebar's rows. The main window says what was clicked, a window of its own draws the
 * items, and the choice comes back beside the entry. All of it travels between processes, so it is plain data.
 */

export interface TaskMenuEntry {
  kind: 'tab'
  id: string
  name: string
  tabKind: TabKind
  canCopy: boolean
  canSaveToFiles: boolean
  /**
   * Decides between Close and Delete in the last block; the action is `delete` either way.
   */
  fileBacked: boolean
  pinned: boolean
}

export interface GroupMenuEntry {
  kind: 'tab-group'
  id: string
  name: string
  pinned: boolean
}

export interface FileMenuEntry {
  kind: 'file'
  path: string
  /** With its extension. */
  name: string
  /**
   * Handed to `canOpenFile` together with the name when the menu decides whether to offer opening.
   */
  fileType?: WorkspaceFileType
  canCopy: boolean
  pinned: boolean
}

export interface DirectoryMenuEntry {
  kind: 'directory'
  path: string
  name: string
  canCopy: boolean
  pinned: boolean
}

export type SingleMenuEntry = TaskMenuEntry | GroupMenuEntry | FileMenuEntry | DirectoryMenuEntry

/** Null in the place of an entry stands for the empty area of the Files section. */
export type ContextMenuEntry = SingleMenuEntry | { kind: 'multiple'; entries: SingleMenuEntry[] }

/**
 * Names only the operation and, for creation, what to create. It holds no id or path, so a handler
 * needs the entry as well to know the target.
 */
export type ContextMenuAction =
  | { kind: 'create-task-resource'; resourceKind: CreatableKind }
  | { kind: 'create-file'; fileType: WorkspaceFileType }
  | { kind: 'create-entry'; entryKind: 'directory' }
  | {
      kind:
        | 'archive'
        | 'create-task-group'
        | 'delete'
        | 'duplicate'
        | 'open-in-new-task'
        | 'pin'
        | 'rename'
        | 'reveal-in-finder'
        | 'save-to-files'
        | 'ungroup'
        | 'unpin'
    }

/**
 * Kept apart from the action kinds because the two don't match one to one: Close and Delete have
 * different icons but the same action.
 */
export type ContextMenuIcon =
  | CreatableKind
  | 'archive'
  | 'close'
  | 'copy'
  | 'delete'
  | 'folder'
  | 'group'
  | 'open'
  | 'pin'
  | 'rename'
  | 'reveal'
  | 'save'
  | 'ungroup'
  | 'unpin'

export interface ContextMenuItem {
  action: ContextMenuAction
  icon: ContextMenuIcon
  label: string
}

/** Blocks of items; a thin line stands between two blocks. */
export type ContextMenuBlocks = ContextMenuItem[][]

/**
 * Built once, when the module loads. Each draftable kind needs both a `createLabel` and a `file`
 * in TASK_KINDS: the assertions silence the compiler, and a kind without `file` would throw during
 * the import.
 */
const CREATE_FILE_ITEMS: ContextMenuItem[] = [
  ...DRAFTABLE_KINDS.map((kind): ContextMenuItem => {
    const { createLabel, file } = TASK_KINDS[kind]
    return { label: createLabel!, icon: kind, action: { kind: 'create-file', fileType: file!.type } }
  }),
  { label: 'New Folder', icon: 'folder', action: { kind: 'create-entry', entryKind: 'directory' } },
]

const createTaskItem = (kind: CreatableKind): ContextMenuItem => ({
  label: TASK_KINDS[kind].createLabel!,
  icon: kind,
  action: { kind: 'create-task-resource', resourceKind: kind },
})

/**
 * Two blocks, so that a line separates kinds that hold content from tools. Chat is put in by hand
 * because `agent` isn't taken from DRAFTABLE_KINDS. CREATE_FILE_ITEMS leaves it out, so the Files
 * section offers no chat.
 */
const CREATE_TASK_BLOCKS: ContextMenuBlocks = [
  (['agent', ...DRAFTABLE_KINDS] as const).map(createTaskItem),
  TOOL_KINDS.map(createTaskItem),
]

const RENAME: ContextMenuItem = { label: 'Rename', icon: 'rename', action: { kind: 'rename' } }
const DUPLICATE: ContextMenuItem = { label: 'Duplicate', icon: 'copy', action: { kind: 'duplicate' } }
const REVEAL: ContextMenuItem = {
  label: 'Reveal in Finder',
  icon: 'reveal',
  action: { kind: 'reveal-in-finder' },
}
/**
 * Same action as DELETE under a gentler label. Whoever carries out `delete` has to look at the
 * entry to tell the two apart.
 */
const CLOSE: ContextMenuItem = { label: 'Close', icon: 'close', action: { kind: 'delete' } }
const DELETE: ContextMenuItem = { label: 'Delete', icon: 'delete', action: { kind: 'delete' } }

/** The item when the condition holds, for lists that are put together. */
const when = (condition: boolean, item: ContextMenuItem) => (condition ? [item] : [])

/**
 * Shows the change on offer, not the present state: a pinned entry gets Unpin. The suffix goes
 * into the label alone, so "Unpin Group" still sends plain `unpin`.
 */
function pinItem(pinned: boolean, suffix = ''): ContextMenuItem {
  return pinned
    ? { label: `Unpin${suffix}`, icon: 'unpin', action: { kind: 'unpin' } }
    : { label: `Pin${suffix}`, icon: 'pin', action: { kind: 'pin' } }
}

/** Closing a Task that shows a file of the project takes nothing away. */
export function isFileBackedTaskEntry(entry: SingleMenuEntry): boolean {
  return entry.kind === 'tab' && entry.fileBacked
}

function canOpenInTask(entry: SingleMenuEntry): boolean {
  // The spread passes `fileType` along where there is one; `fileName` is added because the entry
  // calls it `name`.
  return entry.kind === 'file' && canOpenFile({ ...entry, fileName: entry.name })
}

/**
 * A chat gets Archive at the end of the first block and no Delete. Its second block stays empty
 * and is filtered out later, which gives "Pin, Rename, Archive" for an unpinned chat that can't be
 * copied.
 */
function taskBlocks(entry: TaskMenuEntry): ContextMenuBlocks {
  const isChat = entry.tabKind === 'agent'
  return [
    [
      ...when(entry.canSaveToFiles, {
        label: 'Save to Files',
        icon: 'save',
        action: { kind: 'save-to-files' },
      }),
      pinItem(entry.pinned),
      RENAME,
      ...when(entry.canCopy, DUPLICATE),
      ...when(isChat, { label: 'Archive', icon: 'archive', action: { kind: 'archive' } }),
    ],
    isChat ? [] : [entry.fileBacked ? CLOSE : DELETE],
  ]
}

function groupBlocks(entry: GroupMenuEntry): ContextMenuBlocks {
  return [
    ...CREATE_TASK_BLOCKS,
    [
      pinItem(entry.pinned, ' Group'),
      { label: 'Ungroup', icon: 'ungroup', action: { kind: 'ungroup' } },
      RENAME,
    ],
    [{ ...DELETE, label: 'Delete Group' }],
  ]
}

/**
 * A folder gets the creation items as a first block; for a file that block is empty. Opening is
 * never offered for a folder, since `canOpenInTask` accepts files only.
 */
function fileBlocks(entry: DirectoryMenuEntry | FileMenuEntry): ContextMenuBlocks {
  return [
    entry.kind === 'directory' ? CREATE_FILE_ITEMS : [],
    [
      ...when(canOpenInTask(entry), {
        label: 'Open in new task',
        icon: 'open',
        action: { kind: 'open-in-new-task' },
      }),
      pinItem(entry.pinned),
      RENAME,
      ...when(entry.canCopy, DUPLICATE),
      REVEAL,
    ],
    [DELETE],
  ]
}

/**
 * Offers what suits the selection as a whole. Opening needs just one file that can be opened,
 * while Duplicate, Reveal and Close need every entry to qualify. With a pinned file and an
 * unpinned folder the item is Pin, because Unpin requires all to be pinned. A group has no
 * `canCopy`, so a single one in the selection removes Duplicate.
 */
function selectionBlocks(entries: SingleMenuEntry[]): ContextMenuBlocks {
  const isFile = (entry: SingleMenuEntry) => entry.kind === 'file' || entry.kind === 'directory'
  return [
    when(entries.length > 1 && entries.every(entry => entry.kind === 'tab'), {
      label: 'New Group',
      icon: 'group',
      action: { kind: 'create-task-group' },
    }),
    [
      ...when(entries.some(canOpenInTask), {
        label: 'Open in new tasks',
        icon: 'open',
        action: { kind: 'open-in-new-task' },
      }),
      pinItem(entries.every(entry => entry.pinned)),
      ...when(
        entries.every(entry => entry.kind !== 'tab-group' && entry.canCopy),
        DUPLICATE,
      ),
      ...when(entries.every(isFile), REVEAL),
    ],
    [entries.every(isFileBackedTaskEntry) ? CLOSE : DELETE],
  ]
}

/**
 * Null has no kind, so `entry?.kind` sends it to the `undefined` case. There is no default: a new
 * kind of entry without a case leaves a path with no return value, which strict type checking
 * reports.
 */
function blocksFor(entry: ContextMenuEntry | null): ContextMenuBlocks {
  switch (entry?.kind) {
    case undefined:
      return [CREATE_FILE_ITEMS]
    case 'multiple':
      return selectionBlocks(entry.entries)
    case 'directory':
    case 'file':
      return fileBlocks(entry)
    case 'tab-group':
      return groupBlocks(entry)
    case 'tab':
      return taskBlocks(entry)
  }
}

/** What the menu offers for the clicked entry. */
export function contextMenuBlocks(entry: ContextMenuEntry | null): ContextMenuBlocks {
  // An empty block would leave a stray dividing line. The filter makes a new outer array, but the
  // inner ones may be the shared constants, so callers must not modify them.
  return blocksFor(entry).filter(block => block.length > 0)
}
