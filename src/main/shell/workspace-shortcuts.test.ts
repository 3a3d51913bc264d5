/*
 * Checks which shortcut, if any, a key press stands for on Linux and on macOS. Each row builds a
 * press from a modifier base and a key, and names the expected shortcut, or undefined for a press
 * that is none.
 */
import { expect, test } from 'vitest'
import { workspaceShortcutForInput } from './workspace-shortcuts.ts'

const none = {
  type: 'keyDown',
  shift: false,
  alt: false,
  control: false,
  meta: false,
  isComposing: false,
}
const control = { ...none, control: true }
const command = { ...none, meta: true }

// Near misses stand beside the hits: Control with 9 selects a tab but with 0 doesn't, and '{' with
// Shift counts while '[' without it doesn't. Control serves on Linux and Command on macOS, and
// neither works on the other.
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
  ['darwin', { ...command, key: ']', shift: true }, 'next-tab'],
  ['darwin', { ...control, key: 't' }, undefined],
] as const)('on %s %o', (platform, input, shortcut) => {
  expect(workspaceShortcutForInput(input, platform)).toBe(shortcut)
})
