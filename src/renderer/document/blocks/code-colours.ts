import { type CodeLines, type CodePart, codeHighlighter } from '../../markdown-view/code-highlighter.ts'
import { diagramMarks } from './diagram-marks.ts'
import { watchNear } from './near-view.ts'

/**
 * Colours code with the browser's own highlights: an element for each word would make every letter in a long block wait.
 * Only lines near the window have their colours, and only what was written since is read anew, away from the page.
 */

const canHighlight = typeof CSS !== 'undefined' && 'highlights' in CSS

/** Lines above and below the window. */
const MARGIN_LINES = 12
/** Not worth looking where they stand. */
const FEW_LINES = 60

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

/** Names, brackets and commas, which are half of most code, look as the text around them does. */
const PLAIN_COLOUR = '#24292e'

function highlightOfStyle(style: Record<string, string>): Highlight | undefined {
  const { '--shiki-dark': dark, '--shiki-light': light } = style
  if (!light || !dark || light.toLowerCase() === PLAIN_COLOUR) return undefined
  return highlightOf(`corvana-code-${light}-${dark}`.replaceAll('#', '').toLowerCase(), light, dark)
}

interface Piece {
  from: number
  highlight: Highlight
  to: number
}

interface PaintedPiece {
  highlight: Highlight
  range: Range
}

/** The nodes of a text, with where each begins. */
function textNodesOf(element: Element): Map<Node, number> {
  const nodes = new Map<Node, number>()
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  let start = 0
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    nodes.set(node, start)
    start += node.length
  }
  return nodes
}

/** Puts ranges over pieces of a text, which come in their order. */
function* rangesOf(nodes: Map<Node, number>, pieces: Iterable<Piece>): Generator<PaintedPiece> {
  const texts = [...nodes] as [Text, number][]
  let index = 0
  const find = (offset: number, isEnd: boolean) => {
    while (index < texts.length) {
      const [node, start] = texts[index]!
      if (offset < start + node.length || (isEnd && offset === start + node.length)) return { node, start }
      index++
    }
    return undefined
  }
  for (const { from, highlight, to } of pieces) {
    const first = find(from, false)
    const last = find(to, true)
    if (!first || !last) return
    const range = new Range()
    range.setStart(first.node, from - first.start)
    range.setEnd(last.node, to - last.start)
    yield { highlight, range }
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
  #isHidden = false
  #isNear = false
  #isShown = false
  #isReading = false
  #isStale = false
  #painted: PaintedPiece[] = []
  /** What the colours on the page were made of. */
  #known: { from: number; lines: CodeLines; text: string } | undefined

  constructor(code: HTMLElement, language: string) {
    this.#code = code
    this.#language = language
    if (!canHighlight || language === 'text' || language === '') return
    this.#observer = new MutationObserver(() => this.#change())
    this.#stopWatching = watchNear(code, isNear => {
      this.#isNear = isNear
      this.#update()
    })
  }

  /** Where only a drawing is to be seen, its source needs no colours. */
  setHidden(isHidden: boolean): void {
    this.#isHidden = isHidden
    this.#update()
  }

  destroy(): void {
    this.#stopWatching()
    this.#isNear = false
    this.#update()
  }

  #update(): void {
    const isShown = this.#isNear && !this.#isHidden
    if (isShown === this.#isShown) return
    this.#isShown = isShown
    if (isShown) {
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
    const isLost = this.#painted[0]?.range.collapsed && this.#painted.at(-1)?.range.collapsed
    if (isLost && this.#known) this.#paintKnown(this.#text())
    this.#ask()
  }

  #text(): string {
    return this.#code.textContent ?? ''
  }

  #linesInView(text: string): Pick<CodePart, 'from' | 'to'> {
    const count = text.split('\n').length
    if (count <= FEW_LINES) return { from: 0, to: count }
    const { height, top } = this.#code.getBoundingClientRect()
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
      if (!this.#isShown) return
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
    const pieces = diagramMarks(this.#text()).map(({ from, look, to }) => ({
      from,
      highlight: highlightOf(`corvana-mermaid-syntax-${look}`),
      to,
    }))
    this.#paint(pieces.sort((a, b) => a.from - b.from))
  }

  /** The browser goes through all of them whenever one changes. Most letters change none: the ranges follow the text. */
  #paint(pieces: readonly Piece[]): void {
    const nodes = textNodesOf(this.#code)
    const kept = new Map<string, PaintedPiece>()
    for (const painted of this.#painted) {
      const { endContainer, endOffset, startContainer, startOffset } = painted.range
      const from = (nodes.get(startContainer) ?? Number.NaN) + startOffset
      const to = (nodes.get(endContainer) ?? Number.NaN) + endOffset
      const place = `${from} ${to}`
      if (kept.has(place)) painted.highlight.delete(painted.range)
      else kept.set(place, painted)
    }
    const added: Piece[] = []
    this.#painted = []
    for (const piece of pieces) {
      const place = `${piece.from} ${piece.to}`
      const painted = kept.get(place)
      if (painted?.highlight === piece.highlight) {
        kept.delete(place)
        this.#painted.push(painted)
      } else added.push(piece)
    }
    for (const { highlight, range } of kept.values()) highlight.delete(range)
    for (const painted of rangesOf(nodes, added)) {
      painted.highlight.add(painted.range)
      this.#painted.push(painted)
    }
  }
}
