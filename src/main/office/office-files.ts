import { realpath, stat } from 'node:fs/promises'
import path from 'node:path'
import { officeDocumentKind } from '../../shared/file-types.ts'
import { UserError } from '../base/user-error.ts'
import { isPathInside } from '../base/workspace-paths.ts'
import { readCurrentWorkspaceRoot } from '../project/current-workspace.ts'

/** A Task, as the editors know it. */
export interface OfficeTask {
  projectId: string
  tabId: string
}

export const officeSessionKey = ({ projectId, tabId }: OfficeTask): string =>
  JSON.stringify([projectId, tabId])

/** The file as the disk spells it, if it is one that may be edited. */
export async function checkedOfficeFile(filePath: string): Promise<string> {
  const root = await readCurrentWorkspaceRoot()
  if (root === undefined || !officeDocumentKind(filePath))
    throw new UserError('Choose a .docx, .xlsx or .pptx file in the current workspace.')
  const [realRoot, realFile] = await Promise.all([realpath(root), realpath(filePath)]).catch(cause => {
    throw new UserError('The Office file is not there any more.', { cause, code: 'NOT_FOUND' })
  })
  const isFile = (await stat(realFile)).isFile()
  if (!isFile || realFile === realRoot || !isPathInside(realRoot, realFile))
    throw new UserError('The Office file must be inside the current workspace.')
  return realFile
}

/** The real path, or the given one when nothing is there. */
export const realPathOf = (filePath: string): Promise<string> =>
  realpath(filePath).catch(() => path.resolve(filePath))
