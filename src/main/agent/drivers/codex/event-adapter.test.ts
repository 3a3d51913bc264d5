/*
 * Checks that a command is shown without the shell around it, and that text deltas join or break
 * correctly once a message was steered in.
 */
import { expect, test } from 'vitest'
import { CodexEventAdapter } from './event-adapter.ts'
import type { CodexNotification } from './protocol.ts'

/**
 * Four backslashes here are two in the string, so the path arrives with its separators still
 * escaped.
 */
const WINDOWS_SHELL = '"C:\\\\WINDOWS\\\\System32\\\\WindowsPowerShell\\\\v1.0\\\\powershell.exe"'

test.each([
  [`/bin/zsh -lc 'ls -a'`, 'ls -a'],
  ['bash -lc ls', 'ls'],
  [`${WINDOWS_SHELL} -Command 'rg --files'`, 'rg --files'],
  [`${WINDOWS_SHELL} -NoProfile -Command "Get-Content \\"a b\\\\c.md\\""`, 'Get-Content "a b\\c.md"'],
  ['pwsh -Command ls', 'ls'],
  ['git status', 'git status'],
])('%s is shown as %s', (command, shown) => {
  const item = { type: 'commandExecution', id: 'one', command, cwd: '/', status: 'inProgress' }
  const message = { method: 'item/started', params: { item } } as unknown as CodexNotification
  // Starting a command also yields a tool-started event, so the list is searched, not compared
  // whole.
  expect(new CodexEventAdapter(undefined).take(message)).toContainEqual({
    type: 'command-start',
    toolCallId: 'one',
    command: shown,
  })
})

test('after a steered message an item goes on as it was, and another one begins with a break', () => {
  const adapter = new CodexEventAdapter(undefined)
  const say = (itemId: string, delta: string) =>
    adapter.take({ method: 'item/agentMessage/delta', params: { itemId, delta } } as CodexNotification)
  say('one', 'Fir')
  adapter.startSteeredMessage()
  expect(say('one', 'st')).toEqual([{ type: 'text-delta', text: 'st' }])
  adapter.startSteeredMessage()
  // Item two differs from the remembered item one, hence the break, though the new message has no
  // text yet.
  expect(say('two', 'Second')).toEqual([{ type: 'text-delta', text: '\n\nSecond' }])
})
