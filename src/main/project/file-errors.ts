/** The platform's code of a failed file operation ("ENOENT", …), for callers that react to single ones. */
export function fileErrorCode(error: unknown): string | undefined {
  if (typeof error !== 'object' || error === null || !('code' in error)) return undefined
  return typeof error.code === 'string' ? error.code : undefined
}

export function isNotFound(error: unknown): boolean {
  return fileErrorCode(error) === 'ENOENT'
}

export function isPermissionDenied(error: unknown): boolean {
  return ['EACCES', 'EPERM'].includes(fileErrorCode(error) ?? '')
}
