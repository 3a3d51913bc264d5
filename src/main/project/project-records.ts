import { z } from 'zod'

/** The shapes of the store's own files. Fields that a newer version added are kept through a rewrite. */

export const ProjectManifestSchema = z.looseObject({
  schemaVersion: z.literal(1),
  projectId: z.string().min(1),
  name: z.string(),
  customName: z.string().nullable().optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
  /** Raised by one with every change of a Task's data. */
  revision: z.int().min(0),
})
export interface ProjectManifest {
  schemaVersion: 1
  projectId: string
  name: string
  customName?: string | null
  createdAt: string
  updatedAt: string
  revision: number
}

export const ProjectRegistryEntrySchema = z.looseObject({
  projectId: z.string().min(1),
  title: z.string(),
  customName: z.string().nullable().optional(),
  workspacePath: z.string(),
  lastOpenedAt: z.string(),
  updatedAt: z.string(),
  previewUpdatedAt: z.string().optional(),
  previewUrl: z.string().optional(),
})
export interface ProjectRegistryEntry {
  projectId: string
  title: string
  customName?: string | null
  /** The folder as it was opened: resolved, but links in it are kept. */
  workspacePath: string
  lastOpenedAt: string
  updatedAt: string
  previewUpdatedAt?: string
  previewUrl?: string
}

export const ProjectRegistryFileSchema = z.object({
  schemaVersion: z.literal(1),
  projects: z
    .array(ProjectRegistryEntrySchema)
    .refine(projects => new Set(projects.map(project => project.projectId)).size === projects.length, {
      message: 'Project ids must be unique.',
    }),
})
export interface ProjectRegistryFile {
  schemaVersion: 1
  projects: ProjectRegistryEntry[]
}
