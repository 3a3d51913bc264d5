/*
 * Draws reversed text in a real terminal coloured by `colorTerminal` and checks that the kit puts
 * no corrected colour on it.
 */
import { Terminal } from '@xterm/xterm'
import { expect, onTestFinished, test, vi } from 'vitest'
import { colorTerminal } from './terminal-colors.ts'

test('reversed text keeps its colour', async () => {
  const place = document.body.appendChild(document.createElement('div'))
  const terminal = new Terminal({ minimumContrastRatio: 4.5 })
  onTestFinished(() => {
    terminal.dispose()
    place.remove()
  })
  terminal.open(place)
  colorTerminal(terminal, document.body)
  // The escape sequence turns on reverse video for `bar`.
  terminal.write('\x1b[7mbar')
  // Rows are drawn some time after the write.
  const text = await vi.waitFor(() => {
    const drawn = place.querySelector<HTMLElement>('.xterm-rows span')
    expect(drawn?.textContent).toBe('bar')
    return drawn!
  })
  expect(text.style.color).toBe('')
})
