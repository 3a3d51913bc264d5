import { fileErrorCode, isInUse, isPermissionDenied } from './file-errors.ts'
import { UserError, type UserErrorCode } from './user-error.ts'

/** Puts a failed read of a workspace into words that the user can act on. Other errors stay as they are. */
export function readFailure(error: unknown): unknown {
  // Opening a folder that may only be read gets as far as the first folder of ours in it.
  const isWriting = (error as NodeJS.ErrnoException | undefined)?.syscall === 'mkdir'
  return (
    missingFolder(error) ??
    (isPermissionDenied(error) && !isWriting
      ? said(error, 'Corvana does not have permission to read this workspace.', 'FORBIDDEN')
      : error)
  )
}

/** The same for a save. */
export function saveFailure(error: unknown): unknown {
  const code = fileErrorCode(error) ?? ''
  if (['ENOSPC', 'EDQUOT'].includes(code))
    return said(error, 'The disk is full, so your changes could not be saved. Free some space and try again.')
  if (isInUse(error))
    return said(
      error,
      'Another program is using the file, so your changes could not be saved. Close it there first.',
    )
  if (isPermissionDenied(error) || code === 'EROFS')
    return said(error, 'Corvana does not have permission to save in this workspace.', 'FORBIDDEN')
  return missingFolder(error) ?? error
}

function missingFolder(error: unknown): UserError | undefined {
  return ['ENOENT', 'ENOTDIR'].includes(fileErrorCode(error) ?? '')
    ? said(error, 'This workspace folder is no longer available.', 'NOT_FOUND')
    : undefined
}

function said(cause: unknown, message: string, code?: UserErrorCode): UserError {
  return new UserError(message, { cause, code })
}
