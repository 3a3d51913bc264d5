import type { IBufferCellPosition, ILink, ILinkProvider, Terminal } from '@xterm/xterm'
import { resolvePath } from '../../shared/file-paths.ts'

/** Programs print more on a line than anybody clicks, and each name is looked for on the disk. */
const MOST_NAMES = 20
/** A line that fills the whole screen holds data, not names. */
const MOST_ROWS = 20

/** What could name a file: with a folder or an ending. */
const NAME = /(?:[A-Za-z]:)?[^\s"'`()[\]{}<>|:;,=]+/g
/** The line that an error is about, as most programs write it behind the name, and as compilers and Python do. */
const LINE = /^(?::(\d+)(?::\d+)?|\((\d+)(?:, ?\d+)?\)|", line (\d+))/

export interface NamedPath {
  /** As it stands in the text, with its line. */
  end: number
  line?: number
  path: string
  start: number
}

export function pathsIn(text: string): NamedPath[] {
  return [...text.matchAll(NAME)].flatMap(({ 0: match, index }) => {
    const [place = '', ...lines] =
      LINE.exec(text.slice(index + match.length, index + match.length + 40)) ?? []
    const line = lines.find(Boolean)
    // A full stop ends the sentence, not the name.
    const path = line ? match : match.replace(/[.!?]+$/, '')
    const isPath = /[\\/]|.\.\w/.test(path) && /\w/.test(path) && !path.startsWith('//')
    return isPath
      ? [{ end: index + path.length + place.length, path, start: index, ...(line && { line: Number(line) }) }]
      : []
  })
}

/** The whole line that a row of the screen belongs to, and where each of its characters stands. */
function lineAt(
  terminal: Terminal,
  row: number,
): { places: IBufferCellPosition[]; text: string } | undefined {
  const { active } = terminal.buffer
  let first = row
  while (active.getLine(first)?.isWrapped) first--
  const places: IBufferCellPosition[] = []
  let text = ''
  for (let y = first; y === first || active.getLine(y)?.isWrapped; y++) {
    const line = active.getLine(y)
    if (!line || y - first >= MOST_ROWS) return undefined
    for (let x = 0; x < line.length; x++) {
      const cell = line.getCell(x)
      // The second half of a wide character.
      if (!cell || cell.getWidth() === 0) continue
      const characters = cell.getChars() || ' '
      text += characters
      for (const _unit of characters.split('')) places.push({ x: x + 1, y: y + 1 })
    }
  }
  return { places, text }
}

/** Files that programs name, such as those with errors in them, open like addresses do. */
export function terminalFileLinks(
  terminal: Terminal,
  options: {
    activate: (event: MouseEvent, file: { line?: number; path: string }) => void
    /** The file as the disk spells it, if the project has it. */
    findFile: (path: string) => Promise<string | undefined>
    hover: (event: MouseEvent, path: string) => void
    leave: () => void
    /** Where names in that row may start from, the likeliest first. */
    foldersAt: (row: number) => string[]
  },
): ILinkProvider {
  const linkOf = async (
    { end, line, path, start }: NamedPath,
    places: readonly IBufferCellPosition[],
    folders: readonly string[],
  ): Promise<ILink[]> => {
    let file: string | undefined
    for (const candidate of new Set(folders.map(folder => resolvePath(folder, path)))) {
      file ??= await options.findFile(candidate)
    }
    if (file === undefined) return []
    return [
      {
        activate: event => options.activate(event, { line, path: file }),
        hover: event => options.hover(event, file),
        leave: options.leave,
        range: { end: places[end - 1]!, start: places[start]! },
        text: path,
      },
    ]
  }
  return {
    provideLinks(row, callback) {
      const folders = options.foldersAt(row - 1)
      const line = lineAt(terminal, row - 1)
      if (folders.length === 0 || !line) return callback(undefined)
      const named = pathsIn(line.text).slice(0, MOST_NAMES)
      Promise.all(named.map(name => linkOf(name, line.places, folders))).then(
        links => callback(links.flat()),
        () => callback(undefined),
      )
    },
  }
}
