/*
 * Turns form entries into an answer and has formAnswerIssue judge it. The conversion itself
 * reports nothing; an unusable value stays in the answer, where the check finds it.
 */
import { expect, test } from 'vitest'
import { type ElicitationForm, formAnswerIssue } from '../../../shared/agent-tools/elicitation-form.ts'
import { defaultEntries, formAnswer } from './form-answer.ts'

const form: ElicitationForm = {
  type: 'object',
  properties: {
    count: { type: 'integer' },
    name: { type: 'string' },
    note: { type: 'string' },
    parts: { type: 'array', items: { type: 'string', enum: ['a', 'b', 'c'] }, maxItems: 2, title: 'Parts' },
    ready: { type: 'boolean', default: false },
  },
  required: ['name'],
}

test('an answer holds what was filled in, and the required texts', () => {
  // Only `ready` has a default. The required `name` becomes an empty text, and the other fields
  // are left out.
  expect(formAnswer(form, defaultEntries(form))).toEqual({ name: '', ready: false })
  expect(formAnswer(form, { count: '3', name: 'x', parts: ['a'], ready: 'true' })).toEqual({
    count: 3,
    name: 'x',
    parts: ['a'],
    ready: true,
  })
})

test('a number that is none, and too many choices, are told by their field', () => {
  const issueOf = (entries: Parameters<typeof formAnswer>[1]) =>
    formAnswerIssue(form, formAnswer(form, entries))
  // Number gives NaN here. The field has no title, so the message uses its name.
  expect(issueOf({ count: 'unreadable' })).toBe('Check field: count')
  // Three choices exceed maxItems of 2.
  expect(issueOf({ parts: ['a', 'b', 'c'] })).toBe('Check field: Parts')
})
