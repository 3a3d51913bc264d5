/** Topics as every other program has them: one on a line, each level further in. */

export interface OutlinedTopic {
  children?: OutlinedTopic[]
  topic: string
}

export function outlineOf({ children = [], topic }: OutlinedTopic, indent = ''): string {
  return [indent + topic, ...children.map(child => outlineOf(child, `${indent}\t`))].join('\n')
}

const LINE = /^(\s*)(?:(?:[-*+•]|\d+[.)]|#+)\s+)?(.*\S)/
/** Two spaces are a level to some programs, and four to others: only which line stands further in counts. */
const depthOf = (indent: string) => indent.replaceAll('\t', '    ').length

/** Lists keep their levels and lose their signs. */
export function topicsOfOutline(text: string): OutlinedTopic[] {
  const root = { children: [] as OutlinedTopic[], depth: -1 }
  const above = [root]
  for (const line of text.split(/\r?\n/)) {
    const [, indent = '', topic] = LINE.exec(line) ?? []
    if (topic === undefined) continue
    const depth = depthOf(indent)
    while (above.at(-1)!.depth >= depth) above.pop()
    const children: OutlinedTopic[] = []
    above.at(-1)!.children.push({ children, topic })
    above.push({ children, depth })
  }
  return root.children
}
