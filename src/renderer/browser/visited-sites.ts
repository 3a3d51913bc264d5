import { parseTypedAddress } from '../new-task/index.ts'

/** The site that somebody most likely means who begins to type its name: the one that he has visited last. */
export function completeSite(typed: string, visited: readonly string[]): string | undefined {
  const text = typed.toLowerCase()
  if (text === '') return undefined
  for (const url of visited) {
    const { host, protocol } = new URL(url)
    const name = host.startsWith(text) ? host : host.replace(/^www\./, '')
    // Where the name alone leads elsewhere, as without encryption, it would be the wrong one.
    const leadsThere = () => URL.parse(parseTypedAddress(name) ?? '')?.protocol === protocol
    if (name.startsWith(text) && name !== text && leadsThere()) return typed + name.slice(text.length)
  }
  return undefined
}
