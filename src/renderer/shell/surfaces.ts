import type { ComponentType } from 'react'
import type { TabKind } from '../../shared/workspace-record.ts'
import { onDemand } from '../base/on-demand.ts'
import { loadBrowserSurface } from '../browser/index.ts'
import { loadScheduledTasksPage } from '../schedules/index.ts'
import type { ChatDockProps, StartPageProps, SurfaceProps } from '../surface/surface-props.ts'

export interface Surface {
  component: ComponentType<SurfaceProps>
  /** Keeps its size while it is hidden, for a surface that would lose its place without one. */
  keepsLayout?: true
}

const surface = (load: () => Promise<ComponentType<SurfaceProps>>): Surface => ({ component: onDemand(load) })

/** Where surfaces plug in, one line a kind. */
export const SURFACES: Readonly<Record<TabKind, Surface>> = {
  agent: surface(() => import('../chat/index.ts').then(chat => chat.AgentTabChat)),
  browser: surface(loadBrowserSurface),
  canvas: {
    ...surface(() => import('../canvas/index.ts').then(canvas => canvas.loadCanvasSurface())),
    keepsLayout: true,
  },
  'design-system': surface(() =>
    import('../design-system/index.ts').then(designSystem => designSystem.loadDesignSystemSurface()),
  ),
  document: surface(() => import('../document/index.ts').then(document => document.loadDocumentSurface())),
  'multi-table': surface(() =>
    import('../multi-table/index.ts').then(table => table.loadMultiTableSurface()),
  ),
  'new-tab': surface(() => import('../new-tab/index.ts').then(start => start.NewTabPage)),
  preview: surface(() => import('../preview/index.ts').then(preview => preview.PreviewSurface)),
  terminal: surface(() => import('../terminal/index.ts').then(terminal => terminal.TerminalSurface)),
}

/** Pages of the workspace that belong to no Task, and the chat beside the others. */
export const WORKSPACE_PAGES: {
  readonly newTask: ComponentType<StartPageProps>
  readonly scheduled: ComponentType<StartPageProps>
  readonly chatDock: ComponentType<ChatDockProps>
} = {
  chatDock: onDemand(() => import('../chat/index.ts').then(chat => chat.WorkspaceChatDock)),
  scheduled: onDemand(loadScheduledTasksPage),
  newTask: onDemand(() => import('../new-task/index.ts').then(start => start.NewTaskPage)),
}
