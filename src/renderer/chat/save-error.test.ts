import { expect, test } from 'vitest'
import { saveErrorDetails, saveErrorText } from './save-error.ts'

const issue = (path: string) => ({ path, code: 'too_big', maximum: 4 })

test.each([
  [undefined, 'The conversation could not be saved. Try again.'],
  [{ data: { reason: 'disk-full' } }, /^There is not enough disk space/],
  [{ data: { reason: 'conflict' } }, /Keep this chat open to preserve unsaved changes\.$/],
  [{ data: { reason: 'conflict', recoverySaved: true } }, /Recovered copy in chat History/],
  [{ code: 'BAD_REQUEST' }, /^The conversation contains data that could not be saved/],
  [
    {
      data: { reason: 'validation', validationIssues: ['a', 'title', 'messages.0.content', 'id'].map(issue) },
    },
    / \?: too_big \(max 4\); title: too_big \(max 4\); messages\.0\.content: too_big \(max 4\)$/,
  ],
])('%j is explained', (error, text) => {
  expect(saveErrorText(error)).toMatch(text)
})

test('the details hold nothing of the user’s', () => {
  const data = {
    reason: 'Plan',
    stage: '/home/me',
    diagnosticId: 'me',
    validationIssues: [issue('messages.0.Plan')],
  }
  expect(saveErrorDetails({ code: 'Plan', message: 'Plan', data })).toEqual({
    operation: 'conversations.save',
    code: 'UNKNOWN',
    reason: 'unknown',
    validationIssues: [{ path: 'messages.0.?', code: 'too_big', maximum: 4 }],
  })
})
