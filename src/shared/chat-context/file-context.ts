/** Whether a message names files by path, which agents without file access can't open. */
export function hasWorkspaceFileContext(text: string): boolean {
  return (
    holdsFileBlock(text, /<workspace-context>/, /<\/workspace-context>/, false) ||
    holdsFileBlock(
      text,
      /(?<=^|\n)<workspace-context>(?=$|\r?\n)/,
      /(?<=^|\n)<\/workspace-context>(?=$|\r?\n)/,
      true,
    )
  )
}

/**
 * A file's own name may hold the closing tag. Where tags stand on lines of their own, three or more closing ones show
 * that the block went on after the first.
 */
function holdsFileBlock(text: string, opening: RegExp, closing: RegExp, maySpanTags: boolean): boolean {
  return text
    .split(opening)
    .slice(1)
    .some(block => {
      const parts = block.split(closing)
      if (namesFile(parts[0] ?? '')) return true
      return maySpanTags && parts.length > 3 && namesFile(parts.slice(0, -1).join('\n'))
    })
}

/** The form in which the chat writes a file into the block: its numbered label, its name and its path. */
function namesFile(content: string): boolean {
  const label = content.search(/^\d+\. File:/m)
  if (label === -1) return false
  const name = content.indexOf('Opened file:', label)
  return name !== -1 && content.includes('Path:', name + 'Opened file:'.length)
}
