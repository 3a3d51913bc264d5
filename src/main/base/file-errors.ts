/** The platform's code of a failed file operation ("ENOENT", …), for callers that react to single ones. */
export function fileErrorCode(error: unknown): string | undefined {
  if (typeof error !== 'object' || error === null || !('code' in error)) return undefined
  return typeof error.code === 'string' ? error.code : undefined
}

export function isNotFound(error: unknown): boolean {
  return fileErrorCode(error) === 'ENOENT'
}

/** Whether another program has the file or folder open. Windows words that like a missing permission. */
export function isInUse(error: unknown): boolean {
  const code = fileErrorCode(error) ?? ''
  if (['EBUSY', 'ETXTBSY'].includes(code)) return true
  return (
    process.platform === 'win32' && code === 'EPERM' && (error as { syscall?: string }).syscall === 'rename'
  )
}

export function isPermissionDenied(error: unknown): boolean {
  return ['EACCES', 'EPERM'].includes(fileErrorCode(error) ?? '')
}
