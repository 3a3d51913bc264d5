import type { WorkspaceFileType } from './workspace-record.ts'

/** One entry of the project folder. */
export interface WorkspaceTreeEntry {
  kind: 'directory' | 'file'
  name: string
  path: string
  /** Directories only. An empty list means "not listed yet": a directory is listed when it is opened. */
  children?: WorkspaceTreeEntry[]
  /** Files of the application's own kinds only. */
  fileType?: WorkspaceFileType
}

/** What changed on disk in the open project's folder. */
export interface WorkspaceSyncEvent {
  rootPath: string
  refreshes: { directoryPath: string; children: WorkspaceTreeEntry[] }[]
  /** Too much changed to tell: reload the whole tree. */
  requiresFullRefresh?: true
}
