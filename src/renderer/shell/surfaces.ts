import type { ComponentType } from 'react'
import type { TabKind, WorkspaceTab } from '../../shared/workspace-record.ts'
import { onDemand } from './on-demand.ts'

/** What every surface is given. It belongs to one Task for as long as it is mounted. */
export interface SurfaceProps {
  tab: WorkspaceTab
  /** Shown now. An inactive surface stays mounted as it was left, and takes no input. */
  active: boolean
  /** `files` for a file that is only looked at, without a Task of its own. */
  location: 'files' | 'tasks'
}

/** The chat at the right edge of a page that isn't a chat itself. */
export interface ChatDockProps {
  active: boolean
  hidden: boolean
  /** The `ChatScopeKey` that the dock belongs to. */
  pageScopeId: string
}

export interface StartPageProps {
  workspacePath: string
}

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
