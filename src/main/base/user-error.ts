/** The codes that pages tell apart. `INTERNAL_SERVER_ERROR` still carries its sentence when thrown through this class. */
export type UserErrorCode =
  | 'BAD_REQUEST'
  | 'UNAUTHORIZED'
  | 'FORBIDDEN'
  | 'NOT_FOUND'
  | 'FILE_MISSING'
  | 'CONFLICT'
  | 'NEWER_VERSION'
  | 'PROJECT_CONFLICT'
  | 'PRECONDITION_FAILED'
  | 'PAYLOAD_TOO_LARGE'
  | 'TOO_MANY_REQUESTS'
  | 'INTERNAL_SERVER_ERROR'
  | 'SERVICE_UNAVAILABLE'
  | 'OFFICE_EDITORS_MISSING'

/**
 * A failure whose message is written for the user. Only these keep their sentence on the way to a page;
 * system errors and bugs reach it as a general text, because they may name paths, secrets or internals.
 */
export class UserError extends Error {
  override name = 'UserError'
  readonly code: UserErrorCode
  readonly data?: unknown

  constructor(message: string, options: { code?: UserErrorCode; data?: unknown; cause?: unknown } = {}) {
    super(message, { cause: options.cause })
    this.code = options.code ?? 'INTERNAL_SERVER_ERROR'
    this.data = options.data
  }
}
