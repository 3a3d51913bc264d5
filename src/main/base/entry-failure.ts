import { fileErrorCode, isInUse } from './file-errors.ts'
import { UserError, type UserErrorCode } from './user-error.ts'

const SENTENCES: [codes: string[], code: UserErrorCode, message: string][] = [
  [['ENOENT', 'ENOTDIR'], 'NOT_FOUND', 'This file or folder is no longer available.'],
  [
    ['EACCES', 'EPERM', 'EROFS'],
    'FORBIDDEN',
    'Corvana does not have permission to open or change this file or folder.',
  ],
  [['ENOSPC', 'EDQUOT'], 'INTERNAL_SERVER_ERROR', 'The disk is full. Free some space and try again.'],
]

/** Puts a failed operation on one of the user's files into words that the user can act on. Others stay as they are. */
export function entryFailure(error: unknown): unknown {
  if (isInUse(error)) {
    const message = 'Another program is using this file or folder. Close it there first.'
    return new UserError(message, { cause: error, code: 'CONFLICT' })
  }
  const platformCode = fileErrorCode(error) ?? ''
  const sentence = SENTENCES.find(([codes]) => codes.includes(platformCode))
  return sentence ? new UserError(sentence[2], { cause: error, code: sentence[1] }) : error
}
