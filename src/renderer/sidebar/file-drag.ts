import type { PinnedFileEntry } from '../../shared/pinned-files.ts'
import type { WorkspaceTreeEntry } from '../../shared/workspace-tree.ts'
import { ValueStore } from '../base/value-store.ts'
import type { DragPoint } from '../controls/tree/track-drag.ts'
import { folderForDraggedEntries, folderForOutsideFiles } from './file-drop.ts'
import type { FilesPanel } from './files-panel.ts'

/** The drag that is under way in the Files panel, of its own rows or of files from outside, and where it would land. */

export type FileDropHover =
  /** Into this folder, which may be the project's own. */
  | { kind: 'folder'; path: string }
  /** Among the pinned entries, at this place when the dragged ones are taken out. A number marks it with a line there. */
  | { kind: 'pinned'; index: number; mark: number | 'header' | 'list' }

interface FileDragState {
  /** Absent while files are dragged in from outside. */
  drag?: {
    entries: readonly WorkspaceTreeEntry[]
    /** A pinned row can only be put elsewhere among the pinned ones. */
    isPinned: boolean
    pressedAt: { clientX: number; clientY: number }
    sourceElement: HTMLElement
  }
  hover?: FileDropHover
}

export const fileDrag = new ValueStore<FileDragState>({})

/** Every row carries its id; those of pinned entries begin with this. */
export const FILE_ROW_ATTRIBUTE = 'data-file-row'
export const PINNED_ROW_PREFIX = 'pinned:'

/** So far the drop line stays from the list's edges, which would cut it. */
const LINE_EDGE_INSET_PX = 4

const pathsOf = (entries: readonly { path: string }[]) => entries.map(entry => entry.path)

/** A row inside an open pinned folder is no place among the pinned ones. */
function hoverPinned(
  { clientY, target }: DragPoint,
  list: Element,
  pinned: readonly PinnedFileEntry[],
  dragged: readonly string[],
): FileDropHover | undefined {
  const placeOf = (index: number) =>
    pinned.slice(0, index).filter(entry => !dragged.includes(entry.path)).length
  if (pinned.length === 0 || !target) return undefined
  const box = list.getBoundingClientRect()
  const lineAt = (y: number) =>
    Math.min(
      Math.max(y - box.top, LINE_EDGE_INSET_PX),
      Math.max(LINE_EDGE_INSET_PX, box.height - LINE_EDGE_INSET_PX),
    )

  const row = target.closest(`[${FILE_ROW_ATTRIBUTE}]`)
  if (!row) return { index: placeOf(pinned.length), kind: 'pinned', mark: 'list' }
  const path = row.getAttribute(FILE_ROW_ATTRIBUTE)!.slice(PINNED_ROW_PREFIX.length)
  const index = pinned.findIndex(entry => entry.path === path)
  if (index === -1) return undefined
  const { bottom, height, top } = row.getBoundingClientRect()
  const isBefore = clientY < top + height / 2
  return {
    index: placeOf(isBefore ? index : index + 1),
    kind: 'pinned',
    mark: lineAt(isBefore ? top : bottom),
  }
}

function hoverAt(point: DragPoint, panel: FilesPanel): FileDropHover | undefined {
  const { drag } = fileDrag.get()
  const { rootPath } = panel.tree
  const { target } = point
  if (!target) return undefined
  if (drag) {
    const dragged = pathsOf(drag.entries)
    if (target.closest('[data-workspace-pinned-header]')) return { index: 0, kind: 'pinned', mark: 'header' }
    const list = target.closest('[data-workspace-pinned-files]')
    if (list) return hoverPinned(point, list, panel.pinnedEntries(), dragged)
    if (drag.isPinned) return undefined
  }
  if (!target.closest('[data-workspace-file-tree]')) return undefined
  const path = target.closest(`[${FILE_ROW_ATTRIBUTE}]`)?.getAttribute(FILE_ROW_ATTRIBUTE)
  const hovered = path ? panel.tree.entryOf(path) : undefined
  const folder = drag
    ? folderForDraggedEntries(pathsOf(drag.entries), hovered, rootPath)
    : folderForOutsideFiles(hovered, rootPath)
  return folder === undefined ? undefined : { kind: 'folder', path: folder }
}

/** Shows where what is dragged would land, and answers it. */
export function hoverFileDrop(point: DragPoint, panel: FilesPanel): FileDropHover | undefined {
  const state = fileDrag.get()
  const hover = hoverAt(point, panel)
  if (JSON.stringify(hover) !== JSON.stringify(state.hover)) fileDrag.set({ ...state, hover })
  return hover
}

export function endFileDrag(): void {
  fileDrag.set({})
}
