import type { Nodes, Paragraph, Root } from 'mdast'
import { onOneLine } from '../../shared/title-text.ts'

const OPENING = /```|~~~|`|\\\(|\\\[|\\\$|\$\$|\$/g

/** An amount of money, a variable of a shell or a part of an address is followed by its dollar, or follows on text. */
const BEFORE_FORMULA = /[^\w$\\/=&?%#.:@-]$|^$/
const IN_FORMULA = /^[^\s](?:.*[^\s\\])?$/
const AFTER_FORMULA = /^(?![\dA-Z_{(])/

/** Many models write `\(x\)`, `\[x\]` and `$x$`, of which Markdown reads none as a formula. */
export function withDollarFormulas(text: string): string {
  if (!text.includes('$') && !text.includes('\\(') && !text.includes('\\[')) return text
  const next = nextPlaces(text)
  let result = ''
  let copied = 0
  OPENING.lastIndex = 0
  for (let match = OPENING.exec(text); match; match = OPENING.exec(text)) {
    const [opening] = match
    const start = match.index + opening.length
    if (opening === '```' || opening === '~~~') {
      const end = next(opening, start)
      if (end === Number.POSITIVE_INFINITY) break
      OPENING.lastIndex = end + opening.length
    } else if (opening === '`') {
      const end = next('`', start)
      if (end < next('\n', start)) OPENING.lastIndex = end + 1
    } else if (opening === '$$') {
      const end = next('$$', start)
      if (end < text.length) OPENING.lastIndex = end + 2
    } else if (opening !== '\\$') {
      const closing = CLOSING[opening]!
      // A formula holds something, and one within a sentence ends on its line.
      const end = next(closing, start + 1)
      const isWhole = opening === '\\[' ? end < text.length : end < next('\n', start)
      if (!isWhole || (opening === '$' && !isDollarFormula(text, start, end))) continue
      const formula = onOneLine(text.slice(start, end).trim())
      result += `${text.slice(copied, match.index)}$$${formula}$$`
      copied = end + closing.length
      OPENING.lastIndex = copied
    }
  }
  return result + text.slice(copied)
}

const CLOSING: Readonly<Record<string, string>> = { '\\(': '\\)', '\\[': '\\]', $: '$' }

/** "Between $5 and $10" holds none. */
const isDollarFormula = (text: string, start: number, end: number): boolean =>
  BEFORE_FORMULA.test(text.slice(Math.max(0, start - 2), start - 1)) &&
  IN_FORMULA.test(text.slice(start, end)) &&
  AFTER_FORMULA.test(text.slice(end + 1, end + 2))

/** Where a mark comes next. The places asked for only grow, so a text is read once for each mark, whatever it holds. */
function nextPlaces(text: string): (mark: string, from: number) => number {
  const known = new Map<string, number>()
  return (mark, from) => {
    let place = known.get(mark)
    if (place === undefined || place < from) {
      const found = text.indexOf(mark, from)
      place = found === -1 ? Number.POSITIVE_INFINITY : found
      known.set(mark, place)
    }
    return place
  }
}

/** A formula that has a paragraph to itself is set as one of its own, also when it is written on one line. */
export function setFormulasApart() {
  const setApart = (node: Nodes): void => {
    if ('children' in node) node.children.forEach(setApart)
    const formula = node.type === 'paragraph' && onlyFormulaOf(node)
    if (formula) Object.assign(node, { data: { hName: 'pre' } })
  }
  return (tree: Root): void => setApart(tree)
}

function onlyFormulaOf({ children: [formula, ...others] }: Paragraph): boolean {
  return (formula?.type as string) === 'inlineMath' && others.length === 0
}
