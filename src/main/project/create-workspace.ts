/*
 * Picks or makes the folder of a new project and fills it with the starter files of a template.
 * The folder is checked before any template file goes into it, and a file is written only where
 * none exists, so a second run adds just what is missing. The project is not registered here: the
 * caller gets the root path, and the name if one was given.
 */
import { mkdir, mkdtemp, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { fileErrorCode } from '../base/file-errors.ts'
import { UserError } from '../base/user-error.ts'
import { assertRootNotReserved, resolveWorkspaceEntryPath } from '../base/workspace-paths.ts'
import { createProjectFolder } from './project-directory.ts'
import { managedProjectsFolder } from './project-summary.ts'

export const WORKSPACE_TEMPLATE_NAMES = ['empty', 'notes', 'product'] as const
export type WorkspaceTemplateName = (typeof WORKSPACE_TEMPLATE_NAMES)[number]

/** The files that a new workspace starts with. "{{name}}" stands for the project's name. */
export const WORKSPACE_TEMPLATES: Record<WorkspaceTemplateName, Record<string, string>> = {
  empty: {},
  notes: {
    'Inbox.md': '# Inbox\n\nQuick capture goes here.\n',
    'Notes/README.md': '# Notes\n\nOne file per topic.\n',
  },
  product: {
    'README.md': '# {{name}}\n\nWhat this project is, in a sentence.\n',
    'Docs/Specs/README.md': '# Specs\n\nOne document per decision.\n',
    'Tasks/Backlog.md': '# Backlog\n\n- [ ] First task\n',
  },
}

/** Prepares a folder for a new project. Files that are already there stay as they are. */
export async function createWorkspace(request: {
  name?: string
  parentPath?: string
  template?: WorkspaceTemplateName
}): Promise<{ name?: string; rootPath: string }> {
  const rootPath = request.parentPath ? path.resolve(request.parentPath) : await createManagedFolder()
  await assertRootNotReserved(rootPath)
  // A given folder must exist already, since stat rejects for a missing one.
  if (!(await stat(rootPath)).isDirectory()) throw new UserError('The selected path is not a folder.')

  // Blanks alone count as no name. Without one, a template shows "plans" for a parentPath of
  // "/work/plans", and "Untitled project" for a managed folder, whose own name is partly random.
  const name = request.name?.trim()
  const shownName = name || (request.parentPath ? path.basename(rootPath) : '') || 'Untitled project'
  for (const [file, text] of Object.entries(WORKSPACE_TEMPLATES[request.template ?? 'empty'])) {
    // Links are resolved before any folder is made, so a "Notes" that leads elsewhere ends the
    // call with nothing created behind it.
    const { canonicalPath } = await resolveWorkspaceEntryPath(rootPath, path.join(rootPath, file), {
      allowMissing: true,
      boundaryErrorMessage: 'A workspace template path points outside the selected folder.',
    })
    await createProjectFolder(rootPath, path.dirname(canonicalPath))
    // The replacement is a function because replaceAll would read "$&" in a plain string as the
    // matched text.
    await writeFile(
      canonicalPath,
      text.replaceAll('{{name}}', () => shownName),
      { flag: 'wx' },
    ).catch(error => {
      if (fileErrorCode(error) !== 'EEXIST') throw error
    })
  }
  // A name that the user didn't give must not become the project's own: it goes by its folder.
  return { ...(name && { name }), rootPath }
}

async function createManagedFolder(): Promise<string> {
  await mkdir(managedProjectsFolder(), { recursive: true })
  // The random ending that mkdtemp adds keeps unnamed projects apart.
  return mkdtemp(path.join(managedProjectsFolder(), 'workspace-'))
}
