/*
 * Checks the Windows command line by undoing it: two small readers imitate the command processor
 * and the started program, and the words must come out as they went in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { commandFor } from './agent-process.ts'

beforeEach(() => void vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } })))
afterEach(() => void vi.unstubAllGlobals())

/** What the command processor makes of a line. It would take any of these characters for its own. */
function readByShell(line: string): string {
  return line.replace(/\^(.)|[&|<>()"%!]/gs, (match, escaped?: string) => {
    if (escaped === undefined) throw new Error(`${match} is not escaped in ${line}`)
    return escaped
  })
}

/** How programs of Windows read their command line. */
function readByProgram(line: string): string[] {
  // Backslashes are halved only before a quote or at the end of a word, where commandFor doubled
  // them.
  return Array.from(line.matchAll(/"((?:[^"\\]|\\+"|\\+)*?)"(?: |$)/g), ([, word = '']) =>
    word.replace(/(\\*)\\"/g, (_, slashes: string) => `${slashes.slice(slashes.length / 2)}"`),
  ).map(word => word.replace(/(\\+)$/, slashes => slashes.slice(slashes.length / 2)))
}

test('no word becomes a command on its way through a batch file', () => {
  const words = [
    '--title',
    'a" & calc.exe & "b',
    '%PATH% ^ (x) | y > z!',
    '{"file":"C:\\\\a b\\\\c.json"}',
    'C:\\a b\\',
    '',
  ]
  const { args, file, verbatim } = commandFor('C:\\My Apps\\claude.cmd', words, { ComSpec: 'C:\\cmd.exe' })
  expect([file, args.slice(0, 3), verbatim]).toEqual(['C:\\cmd.exe', ['/d', '/s', '/c'], true])
  const line = readByShell(args[3]!.slice(1, -1))
  expect(line.startsWith('C:\\My Apps\\claude.cmd ')).toBe(true)
  // The arguments were escaped twice and the program's path once, so the path is cut off before
  // the second reading.
  expect(readByProgram(readByShell(line.slice('C:\\My Apps\\claude.cmd '.length)))).toEqual(words)
})

test('a program is started as it is', () => {
  expect(commandFor('C:\\claude.exe', ['a b'], {})).toEqual({ file: 'C:\\claude.exe', args: ['a b'] })
})
