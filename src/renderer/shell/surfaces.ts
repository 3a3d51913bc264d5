import type { ComponentType } from 'react'
import type { TabKind } from '../../shared/workspace-record.ts'
import { onDemand } from '../base/on-demand.ts'
import type { ChatDockProps, StartPageProps, SurfaceProps } from '../surface/surface-props.ts'

/** Where surfaces plug in, one line a kind. A kind that isn't here shows a placeholder. */
export const SURFACES: { readonly [Kind in TabKind]?: ComponentType<SurfaceProps> } = {
  agent: onDemand(() => import('../chat/index.ts').then(chat => chat.AgentTabChat)),
  document: onDemand(() => import('../document/index.ts').then(document => document.loadDocumentSurface())),
  preview: onDemand(() => import('../preview/index.ts').then(preview => preview.PreviewSurface)),
}

/** Pages of the workspace that belong to no Task, and the chat beside one that does. */
export const WORKSPACE_PAGES: {
  readonly newTask: ComponentType<StartPageProps>
  readonly scheduled?: ComponentType<StartPageProps>
  readonly chatDock?: ComponentType<ChatDockProps>
} = {
  newTask: onDemand(() => import('../new-task/index.ts').then(start => start.NewTaskPage)),
}
