import type { WorkspaceTab } from '../../shared/workspace-record.ts'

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
