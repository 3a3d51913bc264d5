/*
 * Searches a real emulator that is never opened on a page. Each test writes its text and waits
 * until it is parsed, because a search reads the buffer. The answers and the recorded calls of
 * `select` then show which match was chosen and where it stands.
 */
import { Terminal } from '@xterm/xterm'
import { expect, it } from 'vitest'
import { TerminalSearch } from './terminal-search.ts'

/**
 * A bare line feed would move down without going back to the first column.
 */
const write = (terminal: Terminal, text: string) =>
  new Promise<void>(resolve => terminal.write(text.replaceAll('\n', '\r\n'), resolve))

/** Without a page there is no selection, only what was asked for. */
async function searched(text: string, scrollback = 1000) {
  const terminal = new Terminal({ allowProposedApi: true, cols: 10, rows: 4, scrollback })
  const selected: number[][] = []
  terminal.select = (...place) => selected.push(place)
  terminal.scrollToLine = () => undefined
  await write(terminal, text)
  return { search: new TerminalSearch(terminal), selected, terminal }
}

it('goes upwards from the newest match, around the end, and stays there when more is written', async () => {
  // Matches stand in rows 0, 1000 and 2000, so the search crosses its blocks.
  const lines = Array.from({ length: 3000 }, (_, index) => `${index} ${index % 1000 ? '' : 'Err'}\n`)
  const { search, selected, terminal } = await searched(lines.join(''), 5000)
  expect(search.find('e')).toEqual({ count: 3, index: 2 })
  expect(search.find('err')).toEqual({ count: 3, index: 2 })
  expect(search.step(-1)).toEqual({ count: 3, index: 1 })
  await write(terminal, 'err\n')
  expect(search.step(-1)).toEqual({ count: 4, index: 0 })
  expect(search.step(-1)).toEqual({ count: 4, index: 3 })
  expect(search.step(1)).toEqual({ count: 4, index: 0 })
  expect(selected.map(([, row]) => row)).toEqual([2000, 2000, 1000, 0, 3000, 0])
  expect(search.find('no such')).toEqual({ count: 0, index: 0 })
})

// Places are column, row and length in cells: 本, a space and w take 2 + 1 + 1 = 4.
it.each([
  ['a word.', 'word', [2, 0, 4]],
  ['12345678word', 'word', [8, 0, 4]],
  ['1234567890word', 'word', [0, 1, 4]],
  ['日本 word', '本 w', [2, 0, 4]],
  ['(a+b)', '+', [2, 0, 1]],
])('selects what it has found in %s', async (text, query, place) => {
  const { search, selected } = await searched(text)
  search.find(query)
  expect(selected).toEqual([place])
})
