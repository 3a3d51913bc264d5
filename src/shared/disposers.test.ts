import { expect, test, vi } from 'vitest'
import { disposeAll } from './disposers.ts'

test('one that throws keeps none of the others from ending, and is heard of', () => {
  const last = vi.fn()
  const failing = (reason: string) => () => {
    throw new Error(reason)
  }
  expect(() => disposeAll([failing('one'), last])).toThrow('one')
  expect(last).toHaveBeenCalledTimes(1)

  const both = expect.objectContaining({ errors: [new Error('one'), new Error('two')] })
  expect(() => disposeAll([failing('one'), failing('two'), last])).toThrow(both)
  expect(last).toHaveBeenCalledTimes(2)
})
