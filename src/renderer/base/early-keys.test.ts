import { expect, test, vi } from 'vitest'
import { keepKeysForNextField } from './early-keys.ts'

test.each([
  ['a field that opens by itself', undefined, ['ab']],
  ['a search that the user asks for afterwards', { ctrlKey: true, key: 'f' }, []],
  ['a field that he goes to with the keyboard', { key: 'Tab' }, []],
])('what is typed before there is a field, and %s', async (_, last, typed) => {
  const written: string[] = []
  document.execCommand = vi.fn((_command, _isShown, text) => written.push(text!) > 0)
  document.body.innerHTML = '<input>'
  const press = (init: KeyboardEventInit) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init }))
  keepKeysForNextField()
  press({ key: 'a' })
  press({ key: 'b' })
  if (last) press(last)
  document.querySelector('input')!.focus()
  await new Promise(resolve => setTimeout(resolve))
  expect(written).toEqual(typed)
})

test('a line that is ended early is taken before the next one is written', async () => {
  const sent: string[] = []
  document.body.innerHTML = '<textarea></textarea>'
  const field = document.querySelector('textarea')!
  document.execCommand = (_command, _isShown, text) => {
    field.value += text
    return true
  }
  // Pages redraw after the event.
  field.addEventListener('keydown', () => {
    sent.push(field.value)
    queueMicrotask(() => {
      field.value = ''
    })
  })
  keepKeysForNextField()
  for (const key of ['a', 'b', 'Enter', 'c', 'Enter']) {
    document.body.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, cancelable: true, key }))
  }
  field.focus()
  await new Promise(resolve => setTimeout(resolve))
  expect(sent).toEqual(['ab', 'c'])
})

test('a name and what follows it reach their fields, though a closing menu gives its button the keyboard first', async () => {
  const written: string[] = []
  document.execCommand = vi.fn(
    (_command, _isShown, text) => written.push(`${document.activeElement!.id}: ${text}`) > 0,
  )
  document.body.innerHTML = '<button></button><input id="name"><input id="text">'
  const [name, text] = document.querySelectorAll('input')
  name!.addEventListener('keydown', () => void keepKeysForNextField())
  keepKeysForNextField({ isCertain: true })
  document.querySelector('button')!.focus()
  for (const key of ['a', 'Enter', 'b'])
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, key }))
  name!.focus()
  await new Promise(resolve => setTimeout(resolve))
  text!.focus()
  await new Promise(resolve => setTimeout(resolve))
  expect(written).toEqual(['name: a', 'text: b'])
})
