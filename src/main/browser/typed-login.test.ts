import { expect, it } from 'vitest'
import { TypedLogin } from './typed-login.ts'

it('gives what was typed in an address to that site alone, and once', () => {
  const login = new TypedLogin()
  login.follow('https://ada:50%@site.example/start')
  login.follow('https://site.example/next')
  for (const other of ['http://site.example/', 'https://site.example:8443/', 'https://other.example/'])
    expect(login.take(other)).toBeUndefined()
  expect(login.take('https://site.example/')).toMatchObject({ password: '50%', username: 'ada' })
  expect(login.take('https://site.example/')).toBeUndefined()
})

it('forgets it when the Task goes elsewhere', () => {
  const login = new TypedLogin()
  login.follow('https://ada:secret@site.example/')
  login.follow('https://other.example/')
  expect(login.take('https://site.example/')).toBeUndefined()
})
