/**
 * Agents name blocks by the ids that the shape holds. Read from Markdown a document gets others, so each block takes over
 * the name of the stored one that says the same.
 */

interface NamedBlock {
  children?: unknown
  content?: unknown
  id?: unknown
  type?: unknown
}

/** Everything that can be read in a block, however its content was stored. */
function textOf(content: unknown): string {
  if (typeof content === 'string') return content
  if (Array.isArray(content)) return content.map(textOf).join('')
  if (typeof content !== 'object' || content === null) return ''
  const { cells, content: inner, rows, text } = content as Record<string, unknown>
  return [text, inner, rows, cells].map(textOf).join('')
}

const isSame = (a: NamedBlock, b: NamedBlock) => a.type === b.type && textOf(a.content) === textOf(b.content)

/** The stored ids by those of the shown blocks, where they differ. */
export function storedBlockNames(
  shown: readonly NamedBlock[],
  stored: unknown,
  names = new Map<string, string>(),
): Map<string, string> {
  if (!Array.isArray(stored)) return names
  let next = 0
  for (const block of stored as NamedBlock[]) {
    const place = shown.findIndex((other, index) => index >= next && isSame(other, block))
    if (place === -1) continue
    next = place + 1
    const { children, id } = shown[place]!
    if (typeof id === 'string' && typeof block.id === 'string' && block.id && block.id !== id) {
      names.set(id, block.id)
    }
    if (Array.isArray(children)) storedBlockNames(children, block.children, names)
  }
  return names
}
