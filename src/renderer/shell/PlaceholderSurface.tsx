import { ExternalLinkIcon } from 'lucide-react'
import type { TabKind } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { Button } from '../controls/button.tsx'
import { toast } from '../controls/toast.tsx'
import { SURFACE_KIND_META } from '../icons/task-kinds.ts'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'

const KIND_NOUNS: Record<TabKind, string> = {
  agent: 'Chats',
  browser: 'Web pages',
  canvas: 'Canvases',
  'design-system': 'Design systems',
  document: 'Notes',
  'multi-table': 'Databases',
  'new-tab': 'Start pages',
  preview: 'File previews',
  terminal: 'Terminals',
}

/** Stands in for a surface that this version doesn't have. What can be opened elsewhere can be from here. */
export function PlaceholderSurface({ tab }: SurfaceProps) {
  const Glyph = SURFACE_KIND_META[tab.kind]
  const outside = outsideOf(tab)
  return (
    <>
      <WorkspaceTabHeader tab={tab} />
      <div className="flex flex-1 flex-col items-center justify-center gap-1 p-8 text-center">
        <Glyph aria-hidden className="mb-2 size-6 text-muted-foreground" strokeWidth={1.5} />
        <p className="font-medium">{KIND_NOUNS[tab.kind]} can't be shown here yet</p>
        <p className="max-w-sm text-balance text-muted-foreground">
          “{tab.title || 'Untitled'}” keeps its place and its content until they can.
        </p>
        {outside && (
          <Button
            className="mt-3"
            variant="secondary"
            onClick={() => outside.open().catch(() => toast.error('It could not be opened.'))}
          >
            <ExternalLinkIcon />
            {outside.label}
          </Button>
        )}
      </div>
    </>
  )
}

function outsideOf({ filePath, kind, url }: SurfaceProps['tab']) {
  if (kind === 'browser' && url) {
    return { label: 'Open in your browser', open: () => ipc.client.shell.openExternalLink({ url }) }
  }
  if (filePath) {
    return { label: 'Open outside Corvana', open: () => ipc.client.shell.openLocalFile({ path: filePath }) }
  }
  return undefined
}
