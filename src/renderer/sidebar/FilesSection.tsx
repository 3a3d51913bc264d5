/*
 * Shows the project folder in the sidebar, with pinned entries above the tree, and handles
 * dragging, dropping, copying and pasting for both. A FilesPanel made at mounting holds the state
 * and carries out the changes; the component reads its stores and hands events on. Two kinds of
 * drag meet here: rows are dragged by pointer events, files from outside by the browser's drag
 * events. Both find their target through hoverFileDrop, and the shared fileDrag store drives the
 * highlight and the preview.
 */
import { ArrowLeftIcon } from 'lucide-react'
import { type DragEvent, type KeyboardEvent, type PointerEvent, useEffect, useMemo, useState } from 'react'
import { readPinnedEntries } from '../../shared/pinned-files.ts'
import { shortcutKey } from '../../shared/shortcut-key.ts'
import { useStoreValue } from '../base/value-store.ts'
import { cn } from '../controls/cn.ts'
import { Skeleton } from '../controls/skeleton.tsx'
import { SidebarRootDropHighlight } from '../controls/tree/SidebarRootDropHighlight.tsx'
import { SidebarTreeDragPreview } from '../controls/tree/SidebarTreeDragPreview.tsx'
import { trackDrag } from '../controls/tree/track-drag.ts'
import { showTasksSection } from '../files/shown-files.ts'
import type { OpenWorkspace } from '../workspace/workspace-store.ts'
import { EntryTree } from './EntryTree.tsx'
import { entryRows } from './entry-rows.ts'
import { endFileDrag, FILE_ROW_ATTRIBUTE, fileDrag, hoverFileDrop, PINNED_ROW_PREFIX } from './file-drag.ts'
import { FilesPanel } from './files-panel.ts'
import { PinnedFiles } from './PinnedFiles.tsx'
import { SidebarCreateMenu } from './SidebarCreateMenu.tsx'
import { sidebarMutedClass } from './sidebar-row.ts'
import {
  SidebarBlockBody,
  SidebarBlockHeader,
  SidebarMainAction,
  SidebarScroller,
} from './TasksSectionControls.tsx'

/** The sidebar's other section: the project folder. It belongs to one project for as long as it is mounted. */
export function FilesSection({
  activePath,
  workspace,
}: {
  /** The file that is looked at. */
  activePath: string | undefined
  workspace: OpenWorkspace
}) {
  // The initializer runs once, so a different workspace passed later would not reach the panel.
  // Another project therefore needs a new mount, for instance through a key.
  const [panel] = useState(() => new FilesPanel(workspace))
  const [isOpen, setOpen] = useState(true)
  const { problem, selectedPaths } = useStoreValue(panel.state)
  const { failures, listings, openFolders } = useStoreValue(panel.tree.state)
  const { drag, hover } = useStoreValue(fileDrag)
  const { layout, rootPath } = workspace
  const pinned = useMemo(() => readPinnedEntries(layout), [layout])
  // What connect returns goes to React as the cleanup, run when the section is unmounted.
  useEffect(() => panel.connect(), [panel])
  useEffect(() => panel.followShownFile(activePath), [activePath, panel])

  // Undefined until the folder has been listed, which shows the loading rows unless the listing
  // failed. An empty list is an answer and shows the note about no files.
  const root = listings.get(rootPath)
  // Rows of the project tree use the path as their id; pressRow and FileRow rely on that to tell
  // them from pinned ones.
  const rows = useMemo(
    () =>
      entryRows(root ?? [], { idOf: entry => entry.path, isOpen: path => openFolders.has(path), listings }),
    [listings, openFolders, root],
  )
  // A problem reported by the panel hides the one about the folder; the two are not shown
  // together.
  const message = problem ?? (failures.has(rootPath) ? 'Unable to read this project folder.' : undefined)
  // The browser's own dragging is cancelled at its start, because it would take the pointer away
  // from the drag that pressRow follows. The other drag handlers serve files that come from
  // outside the window.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: dragging and the keys for copies and moves; the rows have their own
    <div
      className="group/files flex min-h-0 grow flex-col gap-2 outline-none"
      data-dragging={drag ? '' : undefined}
      // What is pasted after a press beside the rows is meant for this panel too.
      tabIndex={-1}
      onDragLeave={event => {
        // The event also fires when the pointer passes from one child to another, and ending there
        // would make the highlight flicker. Outside the window there is no related element, which
        // counts as having left.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) endFileDrag()
      }}
      onDragOver={event => hoverWithFiles(event, panel)}
      onDragStart={event => event.preventDefault()}
      onDrop={event => dropFiles(event, panel)}
      onKeyDown={event => copyOrPaste(event, panel)}
      onPointerDown={event => pressRow(event, panel)}
    >
      <div className="shrink-0 px-2">
        <SidebarMainAction icon={<ArrowLeftIcon />} label="Tasks" onClick={() => showTasksSection()} />
      </div>
      {pinned.length > 0 && (
        // The tree keeps most of the room, however many are pinned.
        <SidebarScroller className="max-h-2/5 shrink-0 pb-0">
          <PinnedFiles activePath={activePath} entries={pinned} panel={panel} />
        </SidebarScroller>
      )}
      <section aria-label="Files" className="relative flex min-h-0 grow flex-col">
        <SidebarBlockHeader
          className="mx-2 shrink-0"
          actions={
            <SidebarCreateMenu
              section="files"
              onCreateFile={fileType => void panel.create(rootPath, { fileType, kind: 'file' })}
              onCreateFolder={() => void panel.create(rootPath, { kind: 'directory' })}
            />
          }
          label="Files"
          open={isOpen}
          title={rootPath}
          onToggle={() => setOpen(!isOpen)}
        />
        {message !== undefined && (
          <p className="mb-1 shrink-0 break-words px-4 py-1 text-destructive text-xs" role="alert">
            {message}
          </p>
        )}
        <SidebarScroller className="grow">
          <SidebarBlockBody className="grow" open={isOpen}>
            {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu of the space around the rows */}
            <div
              className="flex grow flex-col *:shrink-0"
              data-workspace-file-tree=""
              onContextMenu={event => {
                // A row that opened its own menu, or changed the selection on a Mac, has already
                // prevented the default. Without this line the menu for the empty space would
                // follow.
                if (event.defaultPrevented) return
                event.preventDefault()
                panel.openMenu(event)
              }}
            >
              {root?.length === 0 && (
                <p className={cn(sidebarMutedClass, 'px-2 py-1 text-xs')}>No files yet</p>
              )}
              {!root && !failures.has(rootPath) && <LoadingRows />}
              <EntryTree
                activePath={activePath}
                label="Project files"
                panel={panel}
                rows={rows}
                selectedIds={selectedPaths}
                onSelect={paths => panel.change({ selectedPaths: paths })}
                onToggle={({ entry }) => panel.tree.toggle(entry.path)}
              >
                {/* biome-ignore lint/a11y/noStaticElementInteractions: only a press beside the rows; keys need none */}
                <div className="min-h-8 grow" onMouseDown={() => panel.change({ selectedPaths: [] })} />
              </EntryTree>
            </div>
          </SidebarBlockBody>
        </SidebarScroller>
        {hover?.kind === 'folder' && hover.path === rootPath && (
          <div className="pointer-events-none absolute inset-x-2 inset-y-0">
            <SidebarRootDropHighlight data-workspace-tree-root-drop-indicator="" />
          </div>
        )}
      </section>
      {drag && (
        <SidebarTreeDragPreview
          additionalItemCount={drag.entries.length - 1}
          itemLabel="files"
          pressedAt={drag.pressedAt}
          sourceElement={drag.sourceElement}
        />
      )}
    </div>
  )
}

/**
 * The widths also serve as keys, so they have to differ from each other.
 */
const ROW_WIDTHS = ['w-2/5', 'w-3/5', 'w-1/3', 'w-1/2']

function LoadingRows() {
  return (
    <div aria-busy="true" className="flex flex-col gap-4 px-2 py-2.5">
      {ROW_WIDTHS.map(width => (
        <Skeleton key={width} className={width} />
      ))}
    </div>
  )
}

function pressRow(event: PointerEvent, panel: FilesPanel): void {
  // Finds the nearest of the three. A press on a button or a rename field inside a row meets that
  // element first, which has no row id, so no drag begins from it.
  const element = (event.target as Element).closest<HTMLElement>(`[${FILE_ROW_ATTRIBUTE}], button, input`)
  const id = element?.getAttribute(FILE_ROW_ATTRIBUTE)
  if (!element || !id) return
  const pressedAt = { clientX: event.clientX, clientY: event.clientY }
  // Pressing alone changes nothing; the entries are collected when the drag really starts, from
  // what the panel knows by then.
  trackDrag(event.nativeEvent, element, {
    onStart: () => {
      // A pinned row is looked up among the pinned entries after its prefix is cut off, as its
      // folder may not be listed in the tree at all.
      const isPinned = id.startsWith(PINNED_ROW_PREFIX)
      const path = isPinned ? id.slice(PINNED_ROW_PREFIX.length) : id
      const entry = isPinned ? panel.pinnedEntries().find(one => one.path === path) : panel.tree.entryOf(path)
      // The entry may have vanished between press and start. Nothing is put into the store then,
      // and false is returned.
      if (!entry) return false
      const entries = panel.targetsOf({ entry, id })
      fileDrag.set({ drag: { entries, isPinned, pressedAt, sourceElement: element } })
      return true
    },
    onMove: point => hoverFileDrop(point, panel),
    onDrop: () => {
      // Uses the target that the latest move noted. Without one, a release leaves the files where
      // they are.
      const { drag, hover } = fileDrag.get()
      if (!drag || !hover) return
      // Over the pinned block the entries take a place in that list, and their files stay where
      // they are. Over a folder the files themselves move.
      if (hover.kind === 'pinned') panel.placePinned(drag.entries, hover.index)
      else
        void panel.move(
          drag.entries.map(entry => entry.path),
          hover.path,
        )
    },
    onEnd: endFileDrag,
  })
}

/**
 * While files hover, the browser reveals the types but not yet the files, so the kind is all that
 * can be checked.
 */
const carriesFiles = (event: DragEvent) => event.dataTransfer.types.includes('Files')

function hoverWithFiles(event: DragEvent, panel: FilesPanel): void {
  const { clientX, clientY } = event
  if (!carriesFiles(event)) return
  // Where there is no target the event is left alone, and the browser then refuses the drop.
  // Preventing the default is what permits it.
  if (!hoverFileDrop({ clientX, clientY, target: event.target as Element }, panel)) return
  event.preventDefault()
  event.dataTransfer.dropEffect = 'copy'
}

function dropFiles(event: DragEvent, panel: FilesPanel): void {
  const { clientX, clientY } = event
  if (!carriesFiles(event)) return
  // Worked out again from the point of the drop and kept in a local value, because the shared drag
  // state is ended on the next line.
  const hover = hoverFileDrop({ clientX, clientY, target: event.target as Element }, panel)
  endFileDrag()
  // Files from outside can be put into a folder but not straight among the pinned ones.
  if (hover?.kind !== 'folder') return
  event.preventDefault()
  // Copied into an array at once, since the browser empties the list after the event while the
  // import goes on.
  void panel.importFiles([...event.dataTransfer.files], hover.path)
}

function copyOrPaste(event: KeyboardEvent, panel: FilesPanel): void {
  const isPlain = (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey
  // In a text field, such as the one for renaming, these keys must keep copying and pasting text.
  if (!isPlain || (event.target as Element).matches('input, textarea, [contenteditable]')) return
  const key = shortcutKey(event)
  // Both calls tell whether they had something to do. If not, the default stays, so the browser
  // can still copy selected text.
  const isDone = (key === 'c' && panel.copy()) || (key === 'v' && panel.paste())
  if (isDone) event.preventDefault()
}
