import type { Terminal } from '@xterm/xterm'

/** What the kit's types leave out. Its version is pinned. */
interface ParsingTerminal {
  _core: {
    registerCsiHandler(
      id: { final: string },
      handler: (parameters: { readonly params: Int32Array }) => boolean,
    ): void
  }
}

/** The commands that the kit carries out as often as their number says: insert and delete lines, scroll, tab, repeat. */
const BY_LINE = ['L', 'M', 'S', 'T']
const BY_COLUMN = ['I', 'Z']
const BY_CELL = ['b']

/**
 * No command does more than there is room for on the screen. The number in it may be any, in a file as well that somebody
 * only looks at, and the window would stand still for hours.
 */
export function limitTerminalCommands(terminal: Terminal): void {
  const limit = (finals: string[], most: () => number) => {
    for (const final of finals)
      (terminal as unknown as ParsingTerminal)._core.registerCsiHandler({ final }, ({ params }) => {
        params[0] = Math.min(params[0] ?? 0, most())
        // The kit's own handler comes next.
        return false
      })
  }
  limit(BY_LINE, () => terminal.rows)
  limit(BY_COLUMN, () => terminal.cols)
  limit(BY_CELL, () => Math.ceil((terminal.cols * terminal.rows) / lastCharacterLength(terminal)))
}

/** Any number of accents may stand on one letter, and each is repeated with it. */
function lastCharacterLength({ buffer: { active } }: Terminal): number {
  const cell = active.getLine(active.baseY + active.cursorY)?.getCell(Math.max(0, active.cursorX - 1))
  return cell?.getChars().length || 1
}
