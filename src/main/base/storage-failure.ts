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
  switch (hindranceOf(error)) {
    case 'full':
      return said(
        error,
        'The disk is full, so your changes could not be saved. Free some space and try again.',
      )
    case 'in-use':
      return said(
        error,
        'Another program is using the file, so your changes could not be saved. Close it there first.',
      )
    case 'denied':
      return said(error, 'Corvana does not have permission to save in this workspace.', 'FORBIDDEN')
    case 'missing':
      return missingFolder(error)
    default:
      return error
  }
}

const EXPORT_FAILURES = {
  denied: 'Corvana does not have permission to write there. Choose another folder.',
  full: 'The disk is full. Free some space and try again.',
  'in-use': 'Another program is using the file. Close it there first.',
  missing: 'That folder is no longer available. Choose another one.',
}

/** The same for a file that the user wants to have elsewhere. */
export function exportFailure(error: unknown): unknown {
  const hindrance = hindranceOf(error)
  return hindrance ? said(error, EXPORT_FAILURES[hindrance]) : error
}

function hindranceOf(error: unknown): keyof typeof EXPORT_FAILURES | undefined {
  const code = fileErrorCode(error) ?? ''
  if (['ENOSPC', 'EDQUOT'].includes(code)) return 'full'
  if (isInUse(error)) return 'in-use'
  if (isPermissionDenied(error) || code === 'EROFS') return 'denied'
  return ['ENOENT', 'ENOTDIR'].includes(code) ? 'missing' : undefined
}

function missingFolder(error: unknown): UserError | undefined {
  return hindranceOf(error) === 'missing'
    ? said(error, 'This workspace folder is no longer available.', 'NOT_FOUND')
    : undefined
}

function said(cause: unknown, message: string, code?: UserErrorCode): UserError {
  return new UserError(message, { cause, code })
}
