import { expect, it } from 'vitest'
import { completeSite } from './visited-sites.ts'

const visited = [
  'https://localhost:5443/',
  'http://localhost:3000/form?a=1',
  'https://docs.example/',
  'https://www.example.org/a/b',
]

it.each([
  ['lo', 'localhost:3000'],
  ['Exa', 'Example.org'],
  ['localhost:3000', undefined],
  ['localhost:3000/f', undefined],
  ['ocs', undefined],
  ['', undefined],
])('completes %j to %j', (typed, whole) => {
  expect(completeSite(typed, visited)).toBe(whole)
})
