import { expect, test } from 'vitest'
import { Loan } from './loan.ts'

const keys = (text: string) => [...text].map(key => ({ key }))
const textOf = (all: { key: string }[]) => all.map(({ key }) => key).join('')

test('what was typed in a small window while it closed stands before what was typed here since', () => {
  const loan = new Loan()
  const first = loan.insert(keys('ab'), keys('ef'))
  expect(textOf(loan.insert(keys('cd'), first))).toBe('abcdef')
})

test('a window that opens when its user has turned away gets nothing, and gives nothing back', async () => {
  const loan = new Loan()
  const tell = loan.begin(() => undefined)
  expect([loan.isLent, loan.isOpen]).toEqual([true, false])
  const lastKeys = loan.leave()
  expect(tell(true)).toBe(false)
  expect([loan.isLent, loan.end()]).toEqual([false, undefined])
  // He types on as soon as its last keys are here.
  loan.lastKeysCame()
  await lastKeys
  expect(loan.leave()).toBeUndefined()
})
