import { Lexer, Marked, type Token, Tokenizer, type TokenizerAndRendererExtension, type Tokens } from 'marked'

/**
 * GitHub-flavoured Markdown with what documents add to it: highlights, underlines, sub- and superscripts, footnotes
 * and formulas.
 */

export const DISPLAY_MATH_LANGUAGE = 'corvana-display-math'

export interface MarkToken extends Tokens.Generic {
  type: 'documentMark'
  style: 'highlight' | 'underline' | 'subscript' | 'superscript'
  text: string
  tokens: Token[]
}

export interface MathToken extends Tokens.Generic {
  type: 'documentMath'
  expression: string
}

export interface FootnoteToken extends Tokens.Generic {
  type: 'documentFootnote'
  label: string
}

// A marker that touches a word on its outer side is an operator ("C++", "requests==2.0"), not a mark. Sub- and
// superscripts do sit inside words, so they end at white space instead ("~5 or ~10", "x^2 and y^2").
const MARKS: Record<string, { pattern: RegExp; style: MarkToken['style']; insideWords: boolean }> = {
  '=': { pattern: /^==(?=[^\s=])([^=\n]+)==(?![\w=])/, style: 'highlight', insideWords: false },
  '+': { pattern: /^\+\+(?=[^\s+])([^+\n]+)\+\+(?![\w+])/, style: 'underline', insideWords: false },
  '~': { pattern: /^~([^~\s]+)~(?!~)/, style: 'subscript', insideWords: true },
  '^': { pattern: /^\^([^^\s]+)\^/, style: 'superscript', insideWords: true },
}
// "$5-$6" is a price range: no formula ends before a digit.
const MATH = /^\$(?=[^\s$])([^$\n]+)\$(?![$\d])/
const FOOTNOTE = /^\[\^([^\]\s]+)\]/
const MARK_START = /==|\+\+|[~^$]|\[\^/

const documentInline: TokenizerAndRendererExtension = {
  name: 'documentInline',
  level: 'inline',
  start: src => {
    const start = src.search(MARK_START)
    return start === -1 ? undefined : start
  },
  tokenizer(src, tokens) {
    const first = src[0]!
    const before = tokens.at(-1)?.raw.at(-1) ?? ''
    if (first === '$') {
      const match = before === '$' ? null : MATH.exec(src)
      if (!match || /\s$/.test(match[1]!) || endsEscaped(match[1]!)) return undefined
      return { type: 'documentMath', raw: match[0], expression: match[1]! } satisfies MathToken
    }
    if (first === '[') {
      const match = FOOTNOTE.exec(src)
      return match
        ? ({ type: 'documentFootnote', raw: match[0], label: match[1]! } satisfies FootnoteToken)
        : undefined
    }
    const mark = MARKS[first]
    if (!mark || before === first || (!mark.insideWords && /\w/.test(before))) return undefined
    const match = mark.pattern.exec(src)
    if (!match || /\s$/.test(match[1]!) || endsEscaped(match[1]!)) return undefined
    return {
      type: 'documentMark',
      raw: match[0],
      style: mark.style,
      text: match[1]!,
      tokens: this.lexer.inlineTokens(match[1]!),
    } satisfies MarkToken
  },
}

function endsEscaped(text: string): boolean {
  return /\\*$/.exec(text)![0].length % 2 === 1
}

const MATH_BLOCK = /^ {0,3}\$\$[ \t]*\n(?:([\s\S]*?)\n)?[ \t]*\$\$[ \t]*(?:\n|$)/
const MATH_LINE = /^ {0,3}\$\$(?!\$)((?:[^$\n]|\$(?!\$))*[^$\n])\$\$[ \t]*(?:\n|$)/

/** A formula between two "$$", on a line of its own or over several. */
export function readDisplayMath(src: string): { raw: string; formula: string } | undefined {
  const block = MATH_BLOCK.exec(src)
  if (block) return { raw: block[0], formula: block[1] ?? '' }
  const line = MATH_LINE.exec(src)
  const formula = line?.[1]?.trim()
  return line && formula ? { raw: line[0], formula } : undefined
}

class DocumentTokenizer extends Tokenizer {
  /** "[^1]: text" is a footnote, never the address of a link. */
  override def(src: string) {
    return /^ {0,3}\[\^/.test(src) ? undefined : super.def(src)
  }

  // Display formulas are found here and not by a block extension: with one, the lexer no longer keeps the tabs of
  // code inside list items.
  override heading(src: string): Tokens.Heading | undefined {
    const math = /^ {0,3}\$\$/.test(src) ? readDisplayMath(src) : undefined
    if (!math) return super.heading(src)
    const raw = math.raw.replace(/\n$/, '')
    // The lexer gives code that ends in a line feed one more.
    const token: Tokens.Code = { type: 'code', raw, lang: DISPLAY_MATH_LANGUAGE, text: `${math.formula}\n` }
    return token as unknown as Tokens.Heading
  }
}

const lexerOptions = new Marked({ gfm: true, extensions: [documentInline] }).defaults

const HIDDEN_TAB = '\ue109'
const FENCE_START = /^(?:[ >]|(?:[-+*]|\d{1,9}[.)])(?= ))*(`{3,}(?=[^`]*$)|~{3,})/

/** In lists inside lists the lexer turns the tabs of code into spaces, which breaks a Makefile. */
function hideNestedTabs(markdown: string): string {
  if (!/^[ >][^\n]*\t/m.test(markdown)) return markdown
  let fence = ''
  return markdown
    .split('\n')
    .map(line => {
      if (!fence) {
        fence = FENCE_START.exec(line)?.[1] ?? ''
        return line
      }
      const end = /^[ >]*(`{3,}|~{3,})[ \t]*$/.exec(line)?.[1]
      if (end?.startsWith(fence)) fence = ''
      return /^[ >]/.test(line) ? line.replace(/(?<!>)\t/g, HIDDEN_TAB) : line
    })
    .join('\n')
}

/** Gives text of a block token its tabs back; `inline` does so by itself. */
export function showTabs(text: string): string {
  return text.includes(HIDDEN_TAB) ? text.replaceAll(HIDDEN_TAB, '\t') : text
}

export class DocumentLexer {
  readonly #lexer: Lexer

  constructor() {
    this.#lexer = new Lexer({ ...lexerOptions, tokenizer: new DocumentTokenizer() })
  }

  /** The addresses that "[label]: address" lines have defined, by label. */
  get links(): Record<string, { href: string | null; title?: string | null }> {
    return this.#lexer.tokens.links
  }

  /** Blocks alone: text inside them is read by `inline` when its lines are known. */
  blocks(markdown: string): Token[] {
    const tokens = this.#lexer.blockTokens(hideNestedTabs(markdown), [])
    this.#lexer.inlineQueue = []
    return tokens
  }

  /** In the text of a link or an image a bare address is no link. */
  inline(text: string, isLabel = false): Token[] {
    // Tags that one text leaves open must not change how the next is read.
    this.#lexer.state.inLink = isLabel
    this.#lexer.state.inRawBlock = false
    return this.#lexer.inlineTokens(showTabs(text), [])
  }
}
