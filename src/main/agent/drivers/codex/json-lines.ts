/** Far above what an agent has to say, pictures included, and well below the longest text that there can be. */
const MAX_LINE_LENGTH = 128 * 1024 * 1024

/** Reads JSON values that arrive one a line, in pieces of any size. The first line that is none ends the reading. */
export function readJsonLines(
  stream: NodeJS.ReadableStream,
  take: (value: unknown) => void,
  refuse: (error: Error) => void,
  maxLineLength: number = MAX_LINE_LENGTH,
): void {
  // Joined only at the line's end: a long line comes in many pieces.
  let pieces: string[] = []
  let length = 0

  function read(text: string) {
    const lines = text.split('\n')
    for (const [index, part] of lines.entries()) {
      pieces.push(part)
      length += part.length
      if (length > maxLineLength) return stop('The agent wrote a line without an end.')
      if (index === lines.length - 1) return
      const line = pieces.join('').trim()
      pieces = []
      length = 0
      if (!line) continue
      let value: unknown
      try {
        value = JSON.parse(line)
      } catch {
        return stop(`The agent wrote a line that is no JSON: ${line.slice(0, 200)}`)
      }
      take(value)
    }
  }

  function stop(reason: string): void {
    // Whatever follows is read and dropped, so that the agent can end in order.
    stream.off('data', read).resume()
    pieces = []
    refuse(new Error(reason))
  }

  stream.setEncoding('utf8')
  stream.on('data', read)
}
