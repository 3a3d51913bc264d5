import { type CodeLines, type CodePart, codeHighlighter } from '../../markdown-view/code-highlighter.ts'
import { diagramMarks } from './diagram-marks.ts'
import { watchNear } from './near-view.ts'

/**
 * Colours code with the browser's own highlights: an element for each word would make every letter in a long block wait.
 * Only lines near the window have their colours, and only what was written since is read anew, away from the page.
 */

const canHighlight = typeof CSS !== 'undefined' && 'highlights' in CSS

/** Lines above and below the window. */
const MARGIN_LINES = 40

const highlights = new Map<string, Highlight>()
let styles: CSSStyleSheet | undefined

/** The highlight of one pair of colours. There are about fifteen. */
function highlightOf(name: string, light = '', dark = light): Highlight {
  let highlight = highlights.get(name)
  if (!highlight) {
    highlight = new Highlight()
    highlights.set(name, highlight)
    CSS.highlights.set(name, highlight)
    if (light) {
      if (!styles) {
        styles = new CSSStyleSheet()
        document.adoptedStyleSheets.push(styles)
      }
      styles.insertRule(`.document-code::highlight(${name}) { color: ${light}; }`)
      styles.insertRule(
        `.dark .document-code::highlight(${name}) { color: ${dark}; }`,
        styles.cssRules.length,
      )
    }
  }
  return highlight
}

function highlightOfStyle(style: Record<string, string>): Highlight | undefined {
  const { '--shiki-dark': dark, '--shiki-light': light } = style
  if (!light || !dark) return undefined
  return highlightOf(`corvana-code-${light}-${dark}`.replaceAll('#', '').toLowerCase(), light, dark)
}

interface Piece {
  from: number
  highlight: Highlight
  to: number
}

/** Puts ranges over pieces of a text, which may stand in several nodes. The pieces come in their order. */
function* rangesOf(element: Element, pieces: Iterable<Piece>): Generator<[Highlight, Range]> {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  let node = texts.nextNode() as Text | null
  let start = 0
  for (const { from, highlight, to } of pieces) {
    while (node && start + node.length <= from) {
      start += node.length
      node = texts.nextNode() as Text | null
    }
    if (!node) return
    const range = new Range()
    range.setStart(node, from - start)
    while (node && start + node.length < to) {
      start += node.length
      node = texts.nextNode() as Text | null
    }
    if (!node) return
    range.setEnd(node, to - start)
    yield [highlight, range]
  }
}

let lastBlock = 0

export class CodeColours {
  readonly #block = `code-${lastBlock++}`
  readonly #code: HTMLElement
  readonly #language: string
  readonly #stopWatching: () => void = () => undefined
  readonly #observer: MutationObserver | undefined
  #frame = 0
  #isNear = false
  #isReading = false
  #isStale = false
  #painted: [Highlight, Range][] = []
  /** What the colours on the page were made of. */
  #known: { from: number; lines: CodeLines; text: string } | undefined

  constructor(code: HTMLElement, language: string) {
    this.#code = code
    this.#language = language
    if (!canHighlight || language === 'text' || language === '') return
    this.#observer = new MutationObserver(() => this.#change())
    this.#stopWatching = watchNear(code, isNear => this.#show(isNear))
  }

  destroy(): void {
    this.#stopWatching()
    this.#show(false)
  }

  #show(isNear: boolean): void {
    if (isNear === this.#isNear) return
    this.#isNear = isNear
    if (isNear) {
      this.#observer?.observe(this.#code, { characterData: true, childList: true, subtree: true })
      document.addEventListener('scroll', this.#scroll, { capture: true, passive: true })
      this.#ask()
    } else {
      this.#observer?.disconnect()
      document.removeEventListener('scroll', this.#scroll, { capture: true })
      cancelAnimationFrame(this.#frame)
      this.#frame = 0
      this.#paint([])
      this.#known = undefined
    }
  }

  readonly #scroll = (): void => {
    if (this.#frame || this.#language === 'mermaid') return
    this.#frame = requestAnimationFrame(() => {
      this.#frame = 0
      const known = this.#known
      const { from, to } = this.#linesInView(known?.text ?? this.#text())
      const end = known ? known.from + known.lines.length : 0
      if (!known || from < known.from || to > end) this.#ask()
    })
  }

  #change(): void {
    // Text that the editor has put in place as a whole has lost its ranges; until the new ones are there it keeps the old
    // colours where it is the same.
    const isLost = this.#painted[0]?.[1].collapsed && this.#painted.at(-1)?.[1].collapsed
    if (isLost && this.#known) this.#paintKnown(this.#text())
    this.#ask()
  }

  #text(): string {
    return this.#code.textContent ?? ''
  }

  #linesInView(text: string): Pick<CodePart, 'from' | 'to'> {
    const { height, top } = this.#code.getBoundingClientRect()
    const count = text.split('\n').length
    const line = Math.max(1, height / count)
    const clamp = (value: number) => Math.min(count, Math.max(0, value))
    return { from: clamp(Math.floor(-top / line)), to: clamp(Math.ceil((innerHeight - top) / line)) }
  }

  /** One question at a time, and then the newest. */
  #ask(): void {
    if (this.#language === 'mermaid') {
      this.#paintDiagram()
      return
    }
    this.#isStale = this.#isReading
    if (this.#isReading) return
    this.#isReading = true
    const text = this.#text()
    const inView = this.#linesInView(text)
    const from = Math.max(0, inView.from - MARGIN_LINES)
    const part = { block: this.#block, from, to: inView.to + MARGIN_LINES }
    void codeHighlighter.highlightPart(text, this.#language, part).then(lines => {
      this.#isReading = false
      if (!this.#isNear) return
      if (lines) {
        this.#known = { from, lines, text }
        this.#paintKnown(this.#text())
      }
      if (this.#isStale) this.#ask()
    })
  }

  /** Colours the lines that are still what they were; what was written between them stays plain for a moment. */
  #paintKnown(text: string): void {
    const { from, lines, text: knownText } = this.#known!
    let same = 0
    let sameEnd = 0
    const shortest = Math.min(text.length, knownText.length)
    if (text === knownText) same = text.length
    else {
      while (same < shortest && text.charCodeAt(same) === knownText.charCodeAt(same)) same++
      while (
        sameEnd < shortest - same &&
        text.charCodeAt(text.length - 1 - sameEnd) === knownText.charCodeAt(knownText.length - 1 - sameEnd)
      )
        sameEnd++
    }
    const shift = text.length - knownText.length
    const endStart = knownText.length - sameEnd
    const pieces: Piece[] = []
    let offset = 0
    for (let line = 0; line < from; line++) offset = knownText.indexOf('\n', offset) + 1
    for (const line of lines) {
      for (const { content, style } of line) {
        const to = offset + content.length
        const highlight = style && content.trim() ? highlightOfStyle(style) : undefined
        if (highlight && to <= same) pieces.push({ from: offset, highlight, to })
        else if (highlight && offset >= endStart)
          pieces.push({ from: offset + shift, highlight, to: to + shift })
        offset = to
      }
      offset += 1
    }
    this.#paint(pieces)
  }

  #paintDiagram(): void {
    const marks = diagramMarks(this.#text())
    this.#clear()
    for (const look of new Set(marks.map(mark => mark.look))) {
      const highlight = highlightOf(`corvana-mermaid-syntax-${look}`)
      const pieces = marks.filter(mark => mark.look === look)
      this.#add(pieces.map(({ from, to }) => ({ from, highlight, to })))
    }
  }

  #paint(pieces: readonly Piece[]): void {
    this.#clear()
    this.#add(pieces)
  }

  #clear(): void {
    for (const [highlight, range] of this.#painted) highlight.delete(range)
    this.#painted = []
  }

  #add(pieces: readonly Piece[]): void {
    for (const painted of rangesOf(this.#code, pieces)) {
      painted[0].add(painted[1])
      this.#painted.push(painted)
    }
  }
}
