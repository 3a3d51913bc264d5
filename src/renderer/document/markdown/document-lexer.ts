import {
  Lexer,
  Marked,
  type Token,
  Tokenizer,
  type TokenizerAndRendererExtension,
  type Tokens,
  type TokensList,
} from 'marked'
import { DISPLAY_MATH_LANGUAGE } from '../blocks/code-languages.ts'
import { inPattern, MARKS, patternOf, SIGN } from './marks.ts'

/** GitHub-flavoured Markdown with what documents add to it: marks of their own (marks.ts), footnotes and formulas. */

export interface MathToken extends Tokens.Generic {
  type: 'documentMath'
  expression: string
}

export interface FootnoteToken extends Tokens.Generic {
  type: 'documentFootnote'
  label: string
}

/** The kit reads these by itself. Its tokens are called as their elements are, and so are ours. */
const KIT_MARKS = ['strong', 'em', 'del']
const OWN_MARKS = [...MARKS.values()].flatMap(({ element, isWithinWords, rareSigns = [], signs = [] }) => {
  const own = KIT_MARKS.includes(element) ? rareSigns : [...signs, ...rareSigns]
  return own.map(sign => ({ element, isWithinWords, pattern: new RegExp(`^${patternOf(sign)}`), sign }))
})
// "$5-$6" is a price range: no formula ends before a digit.
const MATH = /^\$(?=[^\s$])([^$\n]+)\$(?![$\d])/
const FOOTNOTE = /^\[\^([^[\]\s]+)\]/
const MARK_START = new RegExp([...OWN_MARKS.map(({ sign }) => inPattern(sign)), '\\$', '\\[\\^'].join('|'))

const documentInline: TokenizerAndRendererExtension = {
  name: 'documentInline',
  level: 'inline',
  start(src) {
    return textLexer(this.lexer).nextMark(src)
  },
  tokenizer(src) {
    const first = src[0]!
    const before = textLexer(this.lexer).before(src)
    if (first === '$') {
      const [raw, expression] = (before !== '$' && MATH.exec(src)) || []
      if (!raw || !expression || /\s$/.test(expression) || endsEscaped(expression)) return undefined
      return { type: 'documentMath', raw, expression } satisfies MathToken
    }
    if (first === '[') {
      const [raw, label] = FOOTNOTE.exec(src) ?? []
      return raw && label ? ({ type: 'documentFootnote', raw, label } satisfies FootnoteToken) : undefined
    }
    for (const { element, isWithinWords, pattern } of OWN_MARKS) {
      const [raw, text] = pattern.exec(src) ?? []
      if (!raw || !text || /\s$/.test(text) || endsEscaped(text)) continue
      const around = before + (src[raw.length] ?? '')
      // A sign that touches a word on its outer side is an operator ("C++", "requests==2.0"), not a mark. Those that do stand
      // within words end at white space instead ("~5 or ~10", "x^2 and y^2").
      if (around.includes(first) || (isWithinWords ? /\s/.test(text) : /\w/.test(around))) continue
      return { type: element, raw, text, tokens: this.lexer.inlineTokens(text) }
    }
    return undefined
  },
}

function endsEscaped(text: string): boolean {
  return /(?<!\\)\\*$/.exec(text)![0].length % 2 === 1
}

/** A line that begins or ends a formula of several lines. */
const MATH_FENCE = /^[ \t]*\$\$[ \t]*$/
const MATH_BLOCK = /^ {0,3}\$\$[ \t]*\n(?:([\s\S]*?)\n)?[ \t]*\$\$[ \t]*(?:\n|$)/
const MATH_LINE = /^ {0,3}\$\$(?!\$)((?:[^$\n]|\$(?!\$))*[^$\n])\$\$[ \t]*(?:\n|$)/

/** A formula between two "$$", on a line of its own or over several. */
export function readDisplayMath(src: string): { raw: string; formula: string } | undefined {
  const block = MATH_BLOCK.exec(src)
  if (block) return { raw: block[0], formula: showBlanks(block[1] ?? '') }
  const line = MATH_LINE.exec(src)
  const formula = line?.[1]?.trim()
  return line && formula ? { raw: line[0], formula: showBlanks(formula) } : undefined
}

const ITEM = /^ *(?:[-+*]|\d{1,9}[.)])(?:[ \t]+|$)/
/** Lines may belong to an item without standing below its text. The lexer joins each of them to all before it. */
const MOST_LOOSE_LINES = 1000

/** Where a list certainly has ended, or where one of its items has too many such lines. */
function endOfList(text: string): { end: number; isCut: boolean } {
  let [count, textStart, isBelowBlank] = [0, 0, false]
  for (let start = 0, end = 0; end < text.length; start = end + 1) {
    end = text.indexOf('\n', start)
    if (end === -1) break
    const line = text.slice(start, end)
    const indent = line.search(/[^ ]/)
    if (indent !== -1 && line[indent] !== '\t' && (start === 0 || indent < textStart)) {
      const marker = ITEM.exec(line)?.[0]
      if (!marker && isBelowBlank) return { end: start, isCut: false }
      count = marker ? 0 : count + 1
      if (marker) textStart = marker.length
      if (count > MOST_LOOSE_LINES) return { end: start, isCut: true }
    }
    isBelowBlank = indent === -1
  }
  return { end: text.length, isCut: false }
}

/** The kit asks about every rest of a text anew. What was found once is kept, or a long text would be read over and over. */
class TextLexer extends Lexer {
  #text = ''
  /** Where the next mark begins, counted from the end of the text. */
  #mark = Number.POSITIVE_INFINITY
  /** So much of the text's end closes no formula. */
  #unclosed = 0
  /** So much of the text's end wasn't searched for lists without end. */
  #unsearched = Number.POSITIVE_INFINITY

  override inlineTokens(src: string, tokens?: Token[]): Token[] {
    const [text, mark] = [this.#text, this.#mark]
    this.#text = src
    this.#mark = Number.POSITIVE_INFINITY
    try {
      return super.inlineTokens(src, tokens)
    } finally {
      this.#text = text
      this.#mark = mark
    }
  }

  override blockTokens(src: string, tokens?: Token[], lastParagraphClipped?: boolean): Token[]
  override blockTokens(src: string, tokens?: TokensList, lastParagraphClipped?: boolean): TokensList
  override blockTokens(src: string, tokens?: Token[], lastParagraphClipped?: boolean): Token[] {
    const [unclosed, unsearched] = [this.#unclosed, this.#unsearched]
    this.#unclosed = 0
    this.#unsearched = Number.POSITIVE_INFINITY
    try {
      return super.blockTokens(src, tokens, lastParagraphClipped)
    } finally {
      this.#unclosed = unclosed
      this.#unsearched = unsearched
    }
  }

  /** The character in front of a rest of the text. */
  before(rest: string): string {
    return this.#text[this.#text.length - rest.length - 1] ?? ''
  }

  nextMark(rest: string): number | undefined {
    if (this.#mark > rest.length) {
      const start = rest.search(MARK_START)
      this.#mark = start === -1 ? 0 : rest.length - start
    }
    return this.#mark === 0 ? undefined : rest.length - this.#mark
  }

  /** A rest of the text up to where an item has too many lines. What follows them is read as a paragraph. */
  listIn(rest: string): string {
    if (rest.length > this.#unsearched || !ITEM.test(rest.slice(0, rest.indexOf('\n')))) return rest
    const { end, isCut } = endOfList(rest)
    if (isCut) return rest.slice(0, end)
    this.#unsearched = rest.length - end
    return rest
  }

  displayMath(rest: string): ReturnType<typeof readDisplayMath> {
    if (!/^ {0,3}\$\$/.test(rest)) return undefined
    const isFence = MATH_FENCE.test(rest.slice(0, rest.indexOf('\n')))
    if (isFence && rest.length <= this.#unclosed) return undefined
    const math = readDisplayMath(rest)
    if (isFence && !math) this.#unclosed = rest.length
    return math
  }
}

/** Every text here is read by one of ours, which the kit's types don't know. */
const textLexer = (lexer: unknown) => lexer as TextLexer

/** As `readDisplayMath`, for a formula that begins at one of the lines. */
export function displayMathReader(
  lines: readonly string[],
): (index: number) => ReturnType<typeof readDisplayMath> {
  const lastFence = lines.findLastIndex(line => MATH_FENCE.test(line))
  return index => {
    const line = lines[index]!
    if (!line.trimStart().startsWith('$$')) return undefined
    let end = index
    if (MATH_FENCE.test(line) && index < lastFence) {
      end += 1
      while (!MATH_FENCE.test(lines[end]!)) end += 1
    }
    const hasMore = end < lines.length - 1
    return readDisplayMath(lines.slice(index, end + 1).join('\n') + (hasMore ? '\n' : ''))
  }
}

/** A deeper list or quote is read as text: the lexer reads it anew on each level, and nobody could follow it. */
const MOST_LEVELS = 50

class DocumentTokenizer extends Tokenizer {
  #level = 0

  override list(src: string) {
    return this.#nest(() => super.list(textLexer(this.lexer).listIn(src)))
  }

  override blockquote(src: string) {
    return this.#nest(() => super.blockquote(src))
  }

  #nest<Block>(read: () => Block): Block | undefined {
    if (this.#level === MOST_LEVELS) return undefined
    this.#level += 1
    try {
      return read()
    } finally {
      this.#level -= 1
    }
  }

  /** "[^1]: text" is a footnote, never the address of a link. */
  override def(src: string) {
    return /^ {0,3}\[\^/.test(src) ? undefined : super.def(src)
  }

  // Display formulas are found here and not by a block extension: with one, the lexer no longer keeps the tabs of
  // code inside list items.
  override heading(src: string): Tokens.Heading | undefined {
    const math = textLexer(this.lexer).displayMath(src)
    if (!math) return super.heading(src)
    const raw = math.raw.replace(/\n$/, '')
    // The lexer gives code that ends in a line feed one more.
    const token: Tokens.Code = { type: 'code', raw, lang: DISPLAY_MATH_LANGUAGE, text: `${math.formula}\n` }
    return token as unknown as Tokens.Heading
  }
}

const lexerOptions = new Marked({ gfm: true, extensions: [documentInline] }).defaults

/**
 * The lexer trims and divides blocks at every blank that a script knows, such as the wide space before a Japanese
 * paragraph. In Markdown only spaces, tabs and line feeds count, so the others stand back until the text inside a block
 * is read. Their places are held by characters that no text can contain.
 */
const BLANKS =
  '\t\v\f\r\u00a0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u2028\u2029\u202f\u205f\u3000\ufeff'
const FIRST_PLACE = 0xfdd0
const placeOf = (blank: string) => String.fromCharCode(FIRST_PLACE + BLANKS.indexOf(blank))
const HIDDEN_TAB = placeOf('\t')

function hideBlanks(markdown: string): string {
  return /[^\S \t\n]/.test(markdown) ? markdown.replace(/[^\S \t\n]/g, placeOf) : markdown
}

/** Gives text of a block token its blanks back; `inline` does so by itself. */
export function showBlanks(text: string): string {
  return text.replace(/[\ufdd0-\ufdef]/g, place => BLANKS[place.charCodeAt(0) - FIRST_PLACE] ?? '')
}

const FENCE_START = /^((?:[ \t>]|(?:[-+*]|\d{1,9}[.)])(?= ))*)(`{3,}(?=[^`]*$)|~{3,})/

/** In lists inside lists the lexer turns the tabs of code into spaces, which breaks a Makefile. */
function hideNestedTabs(markdown: string): string {
  if (!/^[ \t>][^\n]*\t/m.test(markdown)) return markdown
  let [fence, indent] = ['', '']
  return markdown
    .split('\n')
    .map(line => {
      if (!fence) {
        const [, before = '', start = ''] = FENCE_START.exec(line) ?? []
        fence = start
        // Those in front of the code as a whole are its indent.
        indent = before.trim() ? '' : before
        return line
      }
      const end = /^[ \t>]*(`{3,}|~{3,})[ \t]*$/.exec(line)?.[1]
      if (end?.startsWith(fence)) fence = ''
      if (indent.includes('\t') && line.startsWith(indent))
        return indent + line.slice(indent.length).replaceAll('\t', HIDDEN_TAB)
      return /^[ >]/.test(line) ? line.replace(/(?<!>)\t/g, HIDDEN_TAB) : line
    })
    .join('\n')
}

/** The lexer looks through the rest of a text from each of these, and through a row of spaces from each of them. */
const COSTLY = /[![<*_`~$^]/g
const MANY_SPACES = / {1000}/
const LONG_TEXT = 10_000
const MOST_STEPS = 5_000_000_000

/** Whether a single text would hold the window up. Nobody writes such: it is a file of something else. */
function isTooCostly(text: string): boolean {
  if (text.length < LONG_TEXT) return false
  return (text.match(COSTLY)?.length ?? 0) * text.length > MOST_STEPS || MANY_SPACES.test(text)
}

/** A text without any of this is read as it stands, and so it is written. */
export const MAY_BE_MARKUP = new RegExp(
  `${/[\\`[<&$@\r\n]|:\/\/|www\.|(?:mailto|xmpp):|^[ \t]|[ \t]$|\u00a0/.source}|${SIGN.source}`,
  'i',
)

export class DocumentLexer {
  readonly #lexer: TextLexer

  /** With `links`, labels that a text around this one gives to addresses. */
  constructor(links: DocumentLexer['links'] = {}) {
    this.#lexer = new TextLexer({ ...lexerOptions, tokenizer: new DocumentTokenizer() })
    Object.assign(this.#lexer.tokens.links, links)
  }

  /** The addresses that "[label]: address" lines have defined, by label. */
  get links(): Record<string, { href: string | null; title?: string | null }> {
    return this.#lexer.tokens.links
  }

  /** Blocks alone: text inside them is read by `inline` when its lines are known. */
  blocks(markdown: string): Token[] {
    const tokens = this.#lexer.blockTokens(hideNestedTabs(hideBlanks(markdown)), [])
    this.#lexer.inlineQueue = []
    return tokens
  }

  /** All that stands in a text, also within its blocks and within one another. */
  all(markdown: string): Token[] {
    const texts = this.#lexer.inlineQueue
    const blocks = this.blocks(markdown)
    for (const { src, tokens } of texts) tokens.push(...this.inline(src))
    return withInner(blocks)
  }

  /** In the text of a link or an image a bare address is no link. */
  inline(text: string, isLabel = false): Token[] {
    // Tags that one text leaves open must not change how the next is read.
    this.#lexer.state.inLink = isLabel
    this.#lexer.state.inRawBlock = false
    const shown = showBlanks(text)
    // Most cells of a table are: the kit would need a second for a large one.
    if (!MAY_BE_MARKUP.test(shown) || isTooCostly(shown)) return [{ raw: shown, text: shown, type: 'text' }]
    return this.#lexer.inlineTokens(shown, [])
  }
}

function withInner(tokens: readonly Token[]): Token[] {
  return tokens.flatMap(token => {
    const { header, items, rows, tokens } = token as Tokens.Generic
    return [token, ...withInner(tokens ?? items ?? (rows ? [header, ...rows].flat() : []))]
  })
}
