/*
 * Writes commands with counts up to 2147483647 to a real emulator, which must finish them and
 * leave the expected first row.
 */
import { Terminal } from '@xterm/xterm'
import { expect, test } from 'vitest'
import { limitTerminalCommands } from './terminal-limits.ts'

/**
 * An x with these has 2001 characters, so 1920 cells / 2001 rounds up to one repeat.
 */
const ACCENTS = '\u0301'.repeat(2000)

test.each([
  ['x\x1b[2147483647b', 'x'.repeat(80)],
  ['x\x1b[3b', 'xxxx'],
  // With its accents one letter may be as long as a book.
  [`x${ACCENTS}\x1b[2147483647b`, `x${ACCENTS}x${ACCENTS}`],
  ['x\r\x1b[2147483647L', ''],
])('what a program repeats ends with the screen (%#)', async (text, firstLine) => {
  const terminal = new Terminal({ allowProposedApi: true, cols: 80, rows: 24 })
  limitTerminalCommands(terminal)
  await new Promise<void>(resolve => terminal.write(text, resolve))
  expect(terminal.buffer.active.getLine(0)!.translateToString(true)).toBe(firstLine)
})
