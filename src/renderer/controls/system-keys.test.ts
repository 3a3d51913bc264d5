/*
 * Checks the key rules once as Linux and once as a Mac. Each table pairs a press with the reach
 * that `cursorMove` gives for it, where undefined means that the key isn't one for moving the
 * cursor.
 */
import { expect, test, vi } from 'vitest'

/** "Control+a" as the press that it is. */
function press(name: string) {
  // `pop` takes the key off the end, so just the modifiers stay in `held`.
  const held = name.split('+')
  const key = held.pop()!
  return new KeyboardEvent('keydown', {
    altKey: held.includes('Option') || held.includes('Alt'),
    ctrlKey: held.includes('Control'),
    key,
    metaKey: held.includes('Command'),
  })
}

const ELSEWHERE = {
  ArrowDown: 'line',
  End: 'lineboundary',
  'Control+ArrowLeft': 'word',
  'Control+End': 'documentboundary',
  'Control+a': undefined,
  'Alt+ArrowLeft': undefined,
}
const ON_A_MAC = {
  ArrowDown: 'line',
  'Command+ArrowDown': 'documentboundary',
  'Command+ArrowLeft': 'lineboundary',
  'Option+ArrowLeft': 'word',
  'Control+a': 'lineboundary',
  'Control+n': 'line',
  // It leads to another of the system's desktops.
  'Control+ArrowLeft': undefined,
  'Command+a': undefined,
}

test.each([
  ['Linux x86_64', ELSEWHERE, 'Control+a', 'd'],
  ['MacIntel', ON_A_MAC, 'Command+a', 'Delete'],
])(
  'on %s a key leads as far as in any text, and one is for shortcuts',
  async (platform, reaches, shortcut, d) => {
    vi.stubGlobal('navigator', { platform })
    // Without this the second platform would get the modules that were loaded, and had settled on
    // a system, under the first.
    vi.resetModules()
    const { cursorMove, editingKey, hasCommand } = await import('./system-keys.ts')
    for (const [name, reach] of Object.entries(reaches))
      expect(cursorMove(press(name))?.[1], name).toBe(reach)
    const both = ['Control+a', 'Command+a']
    expect(both.filter(name => hasCommand(press(name)))).toEqual([shortcut])
    expect(editingKey(press('Control+d'))).toBe(d)
  },
)
