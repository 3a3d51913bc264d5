/*
 * Shows the pinned entries as a section that folds, with a tree of its own. The entries, the
 * listings in the panel's tree state and the local list of open row ids go through `entryRows` to
 * become rows. Toggling a row changes that list and asks the tree for the folder's listing, and
 * changed listings build the rows anew. A file drag reaches the section through the `fileDrag`
 * store and is drawn as one of three marks.
 */
import { useMemo, useState } from 'react'
import { lastPathSegment } from '../../shared/file-paths.ts'
import type { PinnedFileEntry } from '../../shared/pinned-files.ts'
import { useStoreValue } from '../base/value-store.ts'
import { cn } from '../controls/cn.ts'
import { SidebarRootDropHighlight } from '../controls/tree/SidebarRootDropHighlight.tsx'
import { toggleIdInList } from '../controls/tree/tree-selection.ts'
import { EntryTree } from './EntryTree.tsx'
import { entryRows } from './entry-rows.ts'
import { fileDrag, PINNED_ROW_PREFIX } from './file-drag.ts'
import type { FilesPanel } from './files-panel.ts'
import { sidebarDropTargetClass } from './sidebar-row.ts'
import { SidebarBlockBody, SidebarBlockHeader } from './TasksSectionControls.tsx'

/** The pinned files and folders, above the tree. A folder opens in place. */
export function PinnedFiles({
  activePath,
  entries,
  panel,
}: {
  activePath: string | undefined
  entries: readonly PinnedFileEntry[]
  panel: FilesPanel
}) {
  const [isOpen, setOpen] = useState(true)
  // Holds row ids, not paths, so a folder that is pinned and also lies inside another pinned
  // folder opens in each place separately.
  const [openRows, setOpenRows] = useState<string[]>([])
  const { listings } = useStoreValue(panel.tree.state)
  const rows = useMemo(
    () =>
      entryRows(entries, {
        // A pinned entry is the prefix plus its full path, a nested one its parent's id plus '//'
        // and its name. With `docs` and `docs/a.md` both pinned, the ids end in `docs/a.md` for
        // the pin and `docs//a.md` for the row inside the folder, so they don't collide.
        idOf: (entry, parentId) =>
          parentId === undefined
            ? PINNED_ROW_PREFIX + entry.path
            : `${parentId}//${lastPathSegment(entry.path)}`,
        isOpen: id => openRows.includes(id),
        listings,
      }),
    [entries, listings, openRows],
  )
  // 'header' colours the section's header, 'list' fills the whole list, and a number is the
  // distance in pixels from the top of the list where the insertion line stands. Drags over other
  // places give undefined.
  const dropMark = useStoreValue(fileDrag, ({ hover }) => (hover?.kind === 'pinned' ? hover.mark : undefined))
  return (
    <section aria-label="Pinned">
      <SidebarBlockHeader
        className={dropMark === 'header' ? cn(sidebarDropTargetClass, '[&_button]:text-white') : undefined}
        data-workspace-pinned-header=""
        label="Pinned"
        open={isOpen}
        onToggle={() => setOpen(!isOpen)}
      />
      <SidebarBlockBody open={isOpen}>
        <div className="relative" data-workspace-pinned-files="">
          <EntryTree
            activePath={activePath}
            label="Pinned files"
            panel={panel}
            rows={rows}
            selectedIds={[]}
            onSelect={() => undefined}
            onToggle={({ entry, id }) => {
              // The row counts as open before its listing has arrived. The listing is asked for by
              // path, since that is what the tree knows, while the open state goes by id.
              setOpenRows(toggleIdInList(openRows, id))
              void panel.tree.listOnce(entry.path)
            }}
          >
            <div className="h-1.5 shrink-0" />
          </EntryTree>
          {dropMark === 'list' && (
            <SidebarRootDropHighlight data-workspace-pinned-drop-target="root" variant="fill" />
          )}
          {typeof dropMark === 'number' && (
            <div
              aria-hidden="true"
              className="pointer-events-none absolute inset-x-0.5 z-10 h-0.5 -translate-y-1/2 rounded-full bg-blue-500"
              data-workspace-pinned-drop-target="ordered"
              style={{ top: dropMark }}
            >
              <span className="absolute top-1/2 -left-0.5 size-2 -translate-y-1/2 rounded-full border-2 border-blue-500 bg-white" />
            </div>
          )}
        </div>
      </SidebarBlockBody>
    </section>
  )
}
