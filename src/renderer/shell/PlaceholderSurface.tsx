import { ExternalLinkIcon } from 'lucide-react'
import type { TabKind } from '../../shared/workspace-record.ts'
import { ipc } from '../base/ipc.ts'
import { Button } from '../controls/button.tsx'
import { toast } from '../controls/toast.tsx'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'

/** Where the kind's name and an "s" don't do. */
const PLURALS: { readonly [Kind in TabKind]?: string } = {
  browser: 'Web pages',
  canvas: 'Canvases',
  'design-system': 'Design systems',
  'new-tab': 'Start pages',
}

/** Stands in for a surface that this version doesn't have. What can be opened elsewhere can be from here. */
export function PlaceholderSurface({ tab }: SurfaceProps) {
  const { icon: Glyph, name } = TASK_KIND_LOOKS[tab.kind]
  const outside = outsideOf(tab)
  return (
    <>
      <WorkspaceTabHeader tab={tab} />
      <div className="flex flex-1 flex-col items-center justify-center gap-1 p-8 text-center">
        <Glyph aria-hidden className="mb-2 size-6 text-muted-foreground" strokeWidth={1.5} />
        <p className="font-medium">{PLURALS[tab.kind] ?? `${name}s`} can't be shown here yet</p>
        <p className="max-w-sm text-balance text-muted-foreground">
          “{tab.title || 'Untitled'}” keeps its place and its content until they can.
        </p>
        {outside && (
          <Button
            className="mt-3"
            variant="outline"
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
