import type { WorkspaceTab } from '../../shared/workspace-record.ts'

/** What every surface is given. It belongs to one Task for as long as it is mounted. */
export interface SurfaceProps {
  tab: WorkspaceTab
  /** Shown now. An inactive surface stays mounted as it was left, and takes no input. */
  active: boolean
  /** `files` for a file that is only looked at, without a Task of its own. */
  location: 'files' | 'tasks'
}

/** The chat at the right edge of the pages. It follows the page in view by itself. */
export interface ChatDockProps {
  /** What is shown now has no chat beside it. */
  hidden: boolean
}

export interface StartPageProps {
  workspacePath: string
}
