/**
 * Makes Markdown of an exact length by piling up numbered parts and cutting off the rest. The same
 * length gives the same text, so runs can be compared. The cut may fall inside a link, a table or
 * a code block.
 */
const SENTENCE =
  'The server answers each call with a list of what changed, and the page draws it at once while the user types. '

/** What agents write: paragraphs, lists and links, with code and tables here and there. */
export function writtenText(length: number): string {
  const parts: string[] = []
  for (let index = 0, written = 0; written < length; index += 1) {
    let part = `## Part ${index}\n\n${SENTENCE}${SENTENCE}\n\n- the **first** point\n- \`snake_case\` and [its page](https://example.com/${index})\n\n`
    // Part 0 has both code and a table, and so has each 21st part after it.
    if (index % 3 === 0)
      part += `\`\`\`ts\nexport function add(x: number): number {\n  return x + ${index}\n}\n\`\`\`\n\n`
    if (index % 7 === 0) part += '| Step | Cost |\n| --- | ---: |\n| Write | 200 |\n| Film | 1,450 |\n\n'
    parts.push(part)
    written += part.length
  }
  return parts.join('').slice(0, length)
}
