import { useEffect, useState } from 'react'
import { lastPathSegment } from '../../shared/file-paths.ts'
import { fileTypeFromName } from '../../shared/file-types.ts'
import { DRAFTABLE_KINDS } from '../../shared/tasks/task-kinds.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { onWindowEvent, type WindowEvents } from '../base/window-events.ts'
import { cn } from '../controls/cn.ts'
import type { CanvasSearch } from '../workspace/canvas-search.ts'
import { hasUnsavableChanges } from '../workspace/editor-requests.ts'
import { SurfaceSlot } from './SurfaceSlot.tsx'
import { TabSurface } from './TabSurface.tsx'

const STACK_LIMIT = 30

/** A file that is only looked at is shown like a Task, under an id of its own. */
function previewTabOf(projectId: string, search: CanvasSearch): WorkspaceTab | undefined {
  const { previewFilePath: filePath, previewKind, previewTitle } = search
  if (!filePath) return undefined
  return {
    id: `preview:${filePath}`,
    kind: DRAFTABLE_KINDS.find(kind => kind === previewKind) ?? 'preview',
    title: previewTitle || lastPathSegment(filePath) || 'File preview',
    projectId,
    filePath,
    fileType: fileTypeFromName(filePath),
  }
}

function isSamePreview(a: WorkspaceTab, b: WorkspaceTab): boolean {
  return (['filePath', 'fileType', 'kind', 'title'] as const).every(key => a[key] === b[key])
}

interface MountedPreview {
  /** Stays with the surface when its file is renamed. A new file may get the old name, and a surface of its own. */
  key: string
  tab: WorkspaceTab
}

function followRename(
  stack: readonly MountedPreview[],
  { newPath, oldPath, title }: WindowEvents['corvana:workspace-file-renamed'],
): readonly MountedPreview[] {
  return stack
    .filter(({ tab }) => tab.filePath !== newPath || newPath === oldPath) // what had this name before has gone
    .map(mounted =>
      mounted.tab.filePath === oldPath
        ? {
            ...mounted,
            tab: {
              ...mounted.tab,
              filePath: newPath,
              id: `preview:${newPath}`,
              title: title || mounted.tab.title,
            },
          }
        : mounted,
    )
}

/** What can't be saved is on the screen alone. */
function isKept({ tab }: MountedPreview, index: number, stack: readonly MountedPreview[]): boolean {
  return stack.length - index <= STACK_LIMIT || hasUnsavableChanges({ filePath: tab.filePath })
}

/** The files that were looked at last stay mounted, so that going back to one is instant. */
export function FilePreviewStack({
  projectId,
  search,
}: {
  projectId: string
  search: CanvasSearch | undefined
}) {
  const [stack, setStack] = useState<readonly MountedPreview[]>([])
  const tab = search && previewTabOf(projectId, search)
  const shown = stack.find(mounted => tab && mounted.tab.filePath === tab.filePath)
  if (tab && !shown) {
    setStack([...stack, { key: crypto.randomUUID(), tab }].filter(isKept))
  } else if (tab && shown && !isSamePreview(shown.tab, tab)) {
    // In its place: an editor that moves on the page loses the focus and where it was scrolled to.
    setStack(stack.map(mounted => (mounted === shown ? { ...mounted, tab } : mounted)))
  }

  useEffect(
    () =>
      onWindowEvent('corvana:workspace-file-renamed', renamed =>
        setStack(stack => followRename(stack, renamed)),
      ),
    [],
  )

  return (
    <div className={cn('flex min-h-0', tab ? 'relative flex-1' : 'invisible absolute inset-0')}>
      <div className="relative flex min-w-0 flex-1">
        {stack.map(mounted => (
          <SurfaceSlot key={mounted.key} isActive={mounted === shown} tab={mounted.tab}>
            <TabSurface active={mounted === shown} location="files" tab={mounted.tab} />
          </SurfaceSlot>
        ))}
      </div>
    </div>
  )
}
