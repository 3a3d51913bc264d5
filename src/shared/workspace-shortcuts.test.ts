/*
 * Pins down which key presses become workspace shortcuts: each row gives a platform, a key event
 * and the expected shortcut, or undefined where the press is left alone. The first table omits the
 * terminal argument and so relies on the module's flag, which starts as false and which nothing
 * here sets; the second passes true.
 */
import { expect, test } from 'vitest'
import { workspaceShortcutForInput } from './workspace-shortcuts.ts'

/**
 * It has no `key`, so each row must add one. Fields written after the spread win.
 */
const none = {
  type: 'keyDown',
  code: '',
  shift: false,
  alt: false,
  control: false,
  meta: false,
  isComposing: false,
}
const control = { ...none, control: true }
const command = { ...none, meta: true }

// Shifted keys are looked up in a table of their own without digits, hence undefined for Shift
// with 1. The typed Latin letter outranks the key's position: `KeyK` typing "t" opens a chat,
// while `KeyT` typing a Cyrillic letter falls back to the position.
test.each([
  ['linux', { ...control, key: 't' }, 'new-chat'],
  ['linux', { ...control, key: 'T', shift: true }, 'reopen-closed-tab'],
  ['linux', { ...control, key: '9' }, 'select-tab-9'],
  ['linux', { ...control, key: '0' }, undefined],
  ['linux', { ...control, key: '1', shift: true }, undefined],
  ['linux', { ...control, key: '{', shift: true }, 'previous-tab'],
  ['linux', { ...control, key: '[' }, undefined],
  ['linux', { ...control, key: 't', alt: true }, undefined],
  ['linux', { ...control, key: 't', isComposing: true }, undefined],
  ['linux', { ...control, key: 't', type: 'keyUp' }, undefined],
  ['linux', { ...command, key: 't' }, undefined],
  // Russian, French, German and Dvorak keyboards.
  ['win32', { ...control, code: 'KeyT', key: 'е' }, 'new-chat'],
  ['win32', { ...control, code: 'Digit1', key: '&' }, 'select-tab-1'],
  ['win32', { ...control, code: 'BracketLeft', key: 'Ü', shift: true }, 'previous-tab'],
  ['win32', { ...control, code: 'KeyK', key: 't' }, 'new-chat'],
  ['darwin', { ...command, key: ']', shift: true }, 'next-tab'],
  ['darwin', { ...control, key: 't' }, undefined],
] as const)('on %s %o', (platform, input, shortcut) => {
  expect(workspaceShortcutForInput(input, platform)).toBe(shortcut)
})

// Shift combinations and digits are settled before the terminal check, so they still work here;
// Control with "w" does not.
test.each([
  ['linux', { ...control, key: 'w' }, undefined],
  ['linux', { ...control, key: 'T', shift: true }, 'reopen-closed-tab'],
  ['linux', { ...control, key: '2' }, 'select-tab-2'],
  ['darwin', { ...command, key: 'w' }, 'close-active-tab'],
] as const)('with the keyboard in a terminal, on %s %o', (platform, input, shortcut) => {
  expect(workspaceShortcutForInput(input, platform, true)).toBe(shortcut)
})
