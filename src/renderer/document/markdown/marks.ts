import type { MarkStyle } from '../../../shared/document/index.ts'

/** What a mark is in Markdown. With its entry here it can be typed, copied, saved and read again. */
interface Mark {
  /** What it is in HTML, and in a file where no signs can hold it. No other style may have it. */
  element: string
  /** Elements that are read as the same. */
  otherElements?: readonly string[]
  /** What is typed on both sides of it, each the same character once or more. The first of them are written. */
  signs?: readonly string[]
  /** Signs that most programs show as text: they are read, but neither typed nor written. */
  rareSigns?: readonly string[]
  /** Whether signs that Markdown itself doesn't know may touch other letters of a word. They hold no blanks then. */
  isWithinWords?: boolean
}

/** Where several stand around the same words, the first is the outermost. */
const ENTRIES = {
  bold: { element: 'strong', otherElements: ['b'], signs: ['**', '__'] },
  italic: { element: 'em', otherElements: ['i'], signs: ['*', '_'] },
  strike: { element: 'del', otherElements: ['s', 'strike'], signs: ['~~'] },
  // Its signs are as many backticks as it needs.
  code: { element: 'code', otherElements: ['tt'] },
  highlight: { element: 'mark', rareSigns: ['=='] },
  keyboard: { element: 'kbd' },
  small: { element: 'small' },
  subscript: { element: 'sub', rareSigns: ['~'], isWithinWords: true },
  superscript: { element: 'sup', rareSigns: ['^'], isWithinWords: true },
  underline: { element: 'u', otherElements: ['ins'], rareSigns: ['++'] },
} satisfies Record<MarkStyle, Mark>

export const MARKS: ReadonlyMap<string, Mark> = new Map(Object.entries(ENTRIES))

export const STYLE_OF_ELEMENT: ReadonlyMap<string, string> = new Map(
  [...MARKS].flatMap(([style, { element, otherElements = [] }]) =>
    [element, ...otherElements].map(name => [name, style]),
  ),
)

/** Each character of a sign, as a pattern has it. */
export const inPattern = (sign: string) => sign.replace(/./g, '\\$&')

/** A sign, words and the sign again. */
export function patternOf(sign: string): string {
  const [signs, character] = [inPattern(sign), inPattern(sign[0]!)]
  return `${signs}([^\\s${character}][^${character}\\n]*)${signs}`
}

const ALL_SIGNS = [...MARKS.values()].flatMap(({ rareSigns = [], signs = [] }) => [...signs, ...rareSigns])
export const SIGN = new RegExp(ALL_SIGNS.map(inPattern).join('|'))
export const SIGN_CHARACTER = new RegExp(`[${inPattern([...new Set(ALL_SIGNS.join(''))].join(''))}]`)
