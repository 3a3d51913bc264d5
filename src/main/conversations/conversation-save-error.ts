/*
 * Turns whatever stops a save into one error type whose reason picks the message that the user
 * reads. An error already of that type passes through as it is. Otherwise a newer record decides
 * first, then a known file error code, and last the stage that the save had reached.
 */
import {
  CONVERSATION_SAVE_ERROR_MESSAGES,
  type ConversationSaveErrorData,
  type ConversationSaveFailure,
  type ConversationSaveStage,
} from '../../shared/conversation-save-error.ts'
import { fileErrorCode } from '../base/file-errors.ts'
import { NewerRecordError } from '../base/stored-json.ts'
import { UserError } from '../base/user-error.ts'

/** A save that the chat explains by its reason. */
export class ConversationSaveError extends UserError {
  override name = 'ConversationSaveError'
  declare readonly data: ConversationSaveErrorData

  constructor(data: ConversationSaveErrorData, cause?: unknown) {
    const code =
      data.reason === 'validation'
        ? 'BAD_REQUEST'
        : data.reason === 'conflict'
          ? 'CONFLICT'
          : 'INTERNAL_SERVER_ERROR'
    super(CONVERSATION_SAVE_ERROR_MESSAGES[data.reason], { cause, code, data })
  }
}

/** How far a save came, for the report of whatever stops it. */
export interface SaveProgress {
  stage: Exclude<ConversationSaveStage, 'input-validation'>
  recoverySaved?: true
}

const REASONS_BY_FILE_ERROR: Partial<Record<string, ConversationSaveFailure>> = {
  ENOSPC: 'disk-full',
  EDQUOT: 'disk-full',
  EACCES: 'permission',
  EPERM: 'permission',
  EROFS: 'permission',
}

export function toSaveError(error: unknown, progress: SaveProgress): ConversationSaveError {
  if (error instanceof ConversationSaveError) return error
  // ENOSPC gives disk-full at any stage, while EIO has no entry and gives the stage itself, such
  // as project-lookup.
  const reason =
    error instanceof NewerRecordError
      ? 'newer-version'
      : (REASONS_BY_FILE_ERROR[fileErrorCode(error) ?? ''] ?? progress.stage)
  // Spreading copies the progress, so later changes to it don't reach the error.
  return new ConversationSaveError({ reason, ...progress }, error)
}
