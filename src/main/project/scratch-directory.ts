import { createHash } from 'node:crypto'
import { realpathSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import path from 'node:path'
import { userDataPath } from '../base/app-paths.ts'
import { writeFileAtomically } from '../base/atomic-write.ts'
import { createFileExclusively } from '../base/exclusive-copy.ts'
import { fileErrorCode } from '../base/file-errors.ts'
import { UserError } from '../base/user-error.ts'
import { resolveContainedPath, WorkspacePathBoundaryError } from '../base/workspace-paths.ts'
import { createProjectFolder } from './project-directory.ts'

/** Where the scratch directories of all workspaces lie. */
export function scratchDirectories(): string {
  return userDataPath('agent-scratch')
}

/**
 * The folder for the intermediate files of a workspace's agents; the call creates nothing. It is named after the
 * workspace's real path, because callers come with the path as the page has it or with the real one. Only the system's own
 * answer is the same for both: the other one keeps a wrong letter case and the letter of a network drive.
 */
export function runScratchDirectory(workspacePath: string): string {
  const digest = createHash('sha256').update(realPathOf(workspacePath)).digest('hex')
  return path.join(scratchDirectories(), digest.slice(0, 32))
}

function realPathOf(folder: string): string {
  try {
    return realpathSync.native(folder)
  } catch {
    // A missing folder has no other path than the one it is asked for by.
    return path.resolve(folder)
  }
}

/** Writes an agent's intermediate file. The agent chose the path, so links on the way are followed before it counts. */
export async function writeScratchFile(file: {
  workspacePath: string
  relativePath: string
  content: string
  overwrite: boolean
}): Promise<{ path: string }> {
  const directory = runScratchDirectory(file.workspacePath)
  await mkdir(directory, { recursive: true })
  const target = path.resolve(directory, file.relativePath)
  const { canonicalPath } = await resolveContainedPath(directory, target, { allowMissing: true }).catch(
    error => {
      if (!(error instanceof WorkspacePathBoundaryError)) throw error
      throw new UserError(`${file.relativePath} resolves outside this Run's scratch directory.`, {
        cause: error,
      })
    },
  )
  await createProjectFolder(directory, path.dirname(canonicalPath))
  if (file.overwrite) await writeFileAtomically(canonicalPath, file.content)
  else
    await createFileExclusively(canonicalPath, file.content).catch(error => {
      if (fileErrorCode(error) !== 'EEXIST') throw error
      // The page tells this failure apart by the code in its text.
      throw new UserError(`EEXIST: ${file.relativePath} already exists.`, { cause: error })
    })
  return { path: file.relativePath }
}
