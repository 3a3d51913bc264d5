/**
 * Builds sample Markdown of a given length, the same on every call, from numbered parts.
 */
const SENTENCE =
  'The server answers each call with a list of what changed, and the page draws it at once while the user types. '
const CODE = '```ts\nexport function double(x: number): number {\n  return x * 2\n}\n```'
const TABLE = '| Step | Cost |\n| --- | ---: |\n| Write | 200 |\n| Film | 1,450 |'

/** What agents write: sentences and lists, with code and tables here and there. */
export function writtenText(length: number): string {
  let text = ''
  for (let part = 0; text.length < length; part += 1) {
    const list = `- the **first** point\n- \`snake_case\` and [its page](https://example.com/${part})`
    // Code goes before tables: part 21 gets code, part 7 the table and part 1 neither.
    const more = part % 3 === 0 ? [CODE] : part % 7 === 0 ? [TABLE] : []
    text += [`## Part ${part}`, SENTENCE + SENTENCE, list, ...more, ''].join('\n\n')
  }
  // Cuts wherever the length falls, even within a code block.
  return text.slice(0, length)
}
