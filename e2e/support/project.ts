import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { TaskGroup, WorkspaceTab } from '../../src/shared/workspace-record.ts'

export interface ProjectContent {
  /** By name; one that ends with a slash is a folder. */
  files?: Record<string, string | Buffer>
  /** Listed in the sidebar in this order, below the groups. */
  tabs?: WorkspaceTab[]
  groups?: TaskGroup[]
  /** The Task that is shown. */
  activeTabId?: string | null
}

/** An empty folder that an application takes for the user's home. Whoever disposes of the application removes it. */
export const makeHome = (): string => mkdtempSync(path.join(tmpdir(), 'corvana-e2e-'))

/** Leaves the folder as it is after someone had it open as a project. What is there already stays. */
export function writeProject(folder: string, content: ProjectContent = {}): void {
  const { activeTabId = null, files = {}, groups = [], tabs = [] } = content
  for (const [name, text] of Object.entries(files)) {
    const file = path.join(folder, name)
    mkdirSync(name.endsWith('/') ? file : path.dirname(file), { recursive: true })
    if (!name.endsWith('/')) writeFileSync(file, text)
  }
  const data = path.join(folder, '.corvana')
  if (existsSync(path.join(data, 'project.json'))) return
  mkdirSync(data, { recursive: true })
  const now = new Date().toISOString()
  const write = (name: string, record: object) =>
    writeFileSync(path.join(data, name), JSON.stringify({ schemaVersion: 1, ...record }))
  write('project.json', {
    projectId: `proj_${crypto.randomUUID()}`,
    name: path.basename(folder),
    createdAt: now,
    updatedAt: now,
    revision: 0,
  })
  if (existsSync(path.join(data, 'workspace.json'))) return
  const order = [...groups.map(({ id }) => `group:${id}`), ...tabs.map(({ id }) => `tab:${id}`)]
  const layout = order.length > 0 ? { taskSidebarOrder: { pinned: order, regular: order } } : {}
  write('workspace.json', { activeTabId, groups, layout, tabs })
}
