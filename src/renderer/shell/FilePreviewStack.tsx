import { useEffect, useState } from 'react'
import { lastPathSegment } from '../../shared/file-paths.ts'
import { fileTypeFromName } from '../../shared/file-types.ts'
import { fileChatScopeKey } from '../../shared/tasks/chat-scope.ts'
import type { TabKind, WorkspaceTab } from '../../shared/workspace-record.ts'
import { cn } from '../controls/cn.ts'
import type { CanvasSearch } from './canvas-search.ts'
import { PageChatDock } from './PageChatDock.tsx'
import { SurfaceSlot } from './SurfaceSlot.tsx'
import { TabSurface } from './TabSurface.tsx'
import { onWindowEvent } from './window-events.ts'

const STACK_LIMIT = 30
const PREVIEW_KINDS: readonly TabKind[] = ['canvas', 'document', 'multi-table', 'preview']

/** A file that is only looked at is shown like a Task, under an id of its own. */
export function previewTabOf(projectId: string, search: CanvasSearch): WorkspaceTab | undefined {
  const { previewFilePath: filePath, previewKind, previewTitle } = search
  if (!filePath) return undefined
  return {
    id: `preview:${filePath}`,
    kind: PREVIEW_KINDS.find(kind => kind === previewKind) ?? 'preview',
    title: previewTitle || lastPathSegment(filePath) || 'File preview',
    projectId,
    filePath,
    fileType: fileTypeFromName(filePath),
  }
}

function isSamePreview(a: WorkspaceTab, b: WorkspaceTab): boolean {
  return (['filePath', 'fileType', 'id', 'kind', 'projectId', 'title'] as const).every(
    key => a[key] === b[key],
  )
}

/** The files that were looked at last stay mounted, so that going back to one is instant. */
export function FilePreviewStack({
  projectId,
  search,
}: {
  projectId: string
  search: CanvasSearch | undefined
}) {
  const [stack, setStack] = useState<readonly WorkspaceTab[]>([])
  const shown = search && previewTabOf(projectId, search)
  const entry = shown && stack.find(tab => tab.filePath === shown.filePath && tab.projectId === projectId)
  if (shown && !(entry && isSamePreview(entry, { ...shown, id: entry.id }))) {
    // A renamed file keeps the id under which it is mounted.
    const next = entry ? { ...shown, id: entry.id } : shown
    setStack([...stack.filter(tab => tab !== entry && tab.projectId === projectId), next].slice(-STACK_LIMIT))
  }

  const isShown = (tab: WorkspaceTab) => tab.filePath === shown?.filePath && tab.projectId === projectId

  useEffect(
    () =>
      onWindowEvent('corvana:workspace-file-renamed', ({ newPath, oldPath, title }) =>
        setStack(tabs =>
          tabs.map(tab =>
            tab.filePath === oldPath ? { ...tab, filePath: newPath, title: title || tab.title } : tab,
          ),
        ),
      ),
    [],
  )

  return (
    <div className={cn('flex min-h-0', shown ? 'relative flex-1' : 'invisible absolute inset-0')}>
      <div className="relative flex min-w-0 flex-1">
        {stack.map(tab => (
          <SurfaceSlot key={keyOf(tab)} isActive={isShown(tab)} keepLayout={tab.kind === 'canvas'}>
            <TabSurface active={isShown(tab)} location="files" tab={tab} />
          </SurfaceSlot>
        ))}
      </div>
      {stack.map(tab => (
        <PageChatDock
          key={keyOf(tab)}
          isActive={isShown(tab)}
          scopeId={fileChatScopeKey({ path: tab.filePath ?? tab.id })}
        />
      ))}
    </div>
  )
}

const keyOf = (tab: WorkspaceTab) => JSON.stringify([tab.id, tab.projectId, 'file-preview-surface'])
