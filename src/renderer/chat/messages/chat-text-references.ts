/**
 * Texts that the user selected in the chat travel at the end of the message, in a block of their own, so that they
 * survive in a stored prompt and can be taken out of it again.
 */

const OPEN = '<chat-text-references>'
const CLOSE = '</chat-text-references>'
const BLOCK = new RegExp(`(?:\\n\\n)?${OPEN}\\n([^\\n]*)\\n${CLOSE}$`)

export function appendChatTextReferences(prompt: string, selections: readonly string[]): string {
  if (selections.length === 0) return prompt
  // A selection may hold the closing tag; escaped, it can't end the block.
  const json = JSON.stringify({ version: 1, selections }).replaceAll('<', '\\u003c')
  return `${prompt}${prompt ? '\n\n' : ''}${OPEN}\n${json}\n${CLOSE}`
}

/** A block that doesn't hold what it should is ordinary text. */
export function splitChatTextReferences(prompt: string): { text: string; selections: string[] } {
  const block = BLOCK.exec(prompt)
  const selections = block && parseSelections(block[1]!)
  return selections ? { text: prompt.slice(0, block.index), selections } : { text: prompt, selections: [] }
}

function parseSelections(json: string): string[] | undefined {
  try {
    const { selections, version } = JSON.parse(json) as { selections?: unknown; version?: unknown }
    const isList = Array.isArray(selections) && selections.length > 0
    const isValid = version === 1 && isList && selections.every(text => typeof text === 'string' && text)
    return isValid ? selections : undefined
  } catch {
    return undefined
  }
}
