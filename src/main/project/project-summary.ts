import path from 'node:path'
import type { ProjectRecord } from '../../shared/workspace-record.ts'
import { appPaths } from '../base/app-paths.ts'
import { isPathInside } from '../base/workspace-paths.ts'
import type { ProjectRegistryEntry } from './project-records.ts'

/** Projects that were created without a place of their own lie here. */
export function managedProjectsFolder(): string {
  return path.join(appPaths().documents, 'Corvana')
}

/** A project as pages see it. One that the user never named goes by its folder. */
export function projectSummary({ projectId, ...entry }: ProjectRegistryEntry): ProjectRecord {
  const managed = isPathInside(managedProjectsFolder(), entry.workspacePath)
  return {
    id: projectId,
    title: entry.customName === null ? unnamedTitle(entry.workspacePath, managed) : entry.title,
    customName: entry.customName,
    managed,
    workspacePath: entry.workspacePath,
    lastOpenedAt: entry.lastOpenedAt,
    updatedAt: entry.updatedAt,
    previewUpdatedAt: entry.previewUpdatedAt,
    previewUrl: entry.previewUrl,
  }
}

function unnamedTitle(workspacePath: string, managed: boolean): string {
  if (managed) return 'Untitled project'
  return workspacePath.split(/[\\/]+/).findLast(Boolean) ?? workspacePath
}
