/** Reads JSON values that arrive one a line, in pieces of any size. */
export function readJsonLines(
  stream: NodeJS.ReadableStream,
  take: (value: unknown) => void,
  refuse: (error: Error) => void,
): void {
  // Joined only at the line's end: a long line comes in many pieces.
  let pieces: string[] = []
  stream.setEncoding('utf8')
  stream.on('data', (text: string) => {
    const lines = text.split('\n')
    for (const [index, part] of lines.entries()) {
      pieces.push(part)
      if (index === lines.length - 1) break
      const line = pieces.join('').trim()
      pieces = []
      if (!line) continue
      let value: unknown
      try {
        value = JSON.parse(line)
      } catch {
        refuse(new Error(`The agent wrote a line that is no JSON: ${line.slice(0, 200)}`))
        return
      }
      take(value)
    }
  })
}
