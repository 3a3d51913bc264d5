import { type InlineItem, type InlineStyles, inlineImage, type TextItem } from '../blocks/block-record.ts'
import { isAllowedLinkAddress } from '../blocks/link-address.ts'

/** A picture, which is a block where it has a line to itself, or a video or sound, around which the text splits. */
export interface MediaPiece {
  type: 'media'
  blockType: 'image' | 'video' | 'audio'
  props: Record<string, unknown> & { url: string; name: string }
  /** Where a click on a picture leads. */
  href?: string
}

/** The picture as part of a line. */
export function pictureInLine({ href = '', props }: MediaPiece): InlineItem {
  return inlineImage({ ...props, href, width: props.previewWidth })
}

export type InlinePiece = InlineItem | MediaPiece

interface Format {
  /** The tag that opened it; absent for Markdown's own marks. */
  tag?: string
  styles: InlineStyles
  href?: string
  /** How many pieces there were when a link opened. */
  linkStart: number
}

/**
 * Collects inline content in the form in which the editor gives it back: neighbours of the same style are one item,
 * and a line break belongs to the text before it.
 */
export class InlineBuilder {
  readonly pieces: InlinePiece[] = []
  #isAfterMedia = false
  #startsLine = false
  readonly #formats: Format[] = [{ styles: {}, linkStart: 0 }]

  /** With `mediaAsLinks`, for text that can't be split, such as a heading: media become links to their address. */
  constructor(private readonly mediaAsLinks = false) {}

  get depth(): number {
    return this.#formats.length
  }

  get isAtLineStart(): boolean {
    const before = this.#lastCharacter
    return before === undefined || before === '\n'
  }

  get endsWithBlank(): boolean {
    return this.isAtLineStart || this.#lastCharacter === ' '
  }

  get #lastCharacter(): string | undefined {
    const last = this.pieces.at(-1)
    if (last?.type === 'text') return last.text.at(-1)
    if (last?.type === 'link') return last.content.at(-1)?.text.at(-1)
    // Anything that is no blank.
    return last ? '$' : undefined
  }

  text(text: string): void {
    if (!text) return
    if (this.#startsLine) {
      const line = text.replace(/^[ \t]+/, '')
      if (!line) return
      this.#startsLine = false
      if (!this.isAtLineStart) this.lineBreak()
      this.text(line)
      return
    }
    if (this.#isAfterMedia) {
      // The picture stood apart from the text by itself; its name doesn't.
      this.#isAfterMedia = false
      if (/^[\p{L}\p{N}]/u.test(text)) this.text(' ')
    }
    const { styles, href } = this.#formats.at(-1)!
    const last = this.pieces.at(-1)
    if (href !== undefined) {
      if (last?.type === 'link' && last.href === href) appendText(last.content, text, styles)
      else this.pieces.push({ type: 'link', href, content: [{ type: 'text', text, styles: { ...styles } }] })
      return
    }
    appendText(this.pieces, text, styles)
  }

  /** Drops blanks that a page doesn't show before a line break. */
  trimEnd(): void {
    const last = this.pieces.at(-1)
    const item = last?.type === 'link' ? last.content.at(-1) : last
    if (item?.type !== 'text') return
    item.text = item.text.replace(/(?<![ \t])[ \t]+$/, '')
    if (!item.text && item === last) this.pieces.pop()
  }

  /** What comes next, if anything does, begins on a line of its own. */
  startLine(): void {
    this.#startsLine = this.pieces.length > 0
  }

  lineBreak(): void {
    const last = this.pieces.at(-1)
    if (last?.type === 'text') last.text += '\n'
    else if (last?.type === 'link') last.content.at(-1)!.text += '\n'
    else this.pieces.push({ type: 'text', text: '\n', styles: {} })
  }

  math(expression: string): void {
    this.pieces.push({ type: 'inlineMath', props: { expression }, content: undefined })
  }

  media(piece: MediaPiece): void {
    if (piece.blockType === 'image' && piece.props.url) {
      const { href } = this.#formats.at(-1)!
      const picture = href === undefined ? piece : { ...piece, href }
      this.pieces.push(this.mediaAsLinks ? pictureInLine(picture) : picture)
      return
    }
    if (!this.mediaAsLinks) {
      this.pieces.push(piece)
      return
    }
    const { url, name } = piece.props
    if (!url) {
      this.text(name)
      return
    }
    this.open({ href: url })
    this.text(name || url)
    this.close(this.depth - 1)
    this.#isAfterMedia = true
  }

  /** Adds finished content, such as that of another block. Line breaks go to the item before them here too. */
  add(items: readonly InlineItem[], keepStyle: (style: string) => boolean = () => true): void {
    for (const item of items) {
      if (item.type === 'inlineImage') {
        this.pieces.push(item)
      } else if (item.type === 'inlineMath') {
        this.math(item.props.expression)
      } else if (item.type === 'link') {
        const depth = this.depth
        this.open({ href: item.href })
        this.add(item.content, keepStyle)
        this.close(depth)
      } else {
        const depth = this.depth
        for (const [style, value] of Object.entries(item.styles)) {
          if (value !== false && keepStyle(style)) this.open({ style, value })
        }
        for (const [index, line] of item.text.split(/\r\n?|\n/).entries()) {
          if (index > 0) this.lineBreak()
          this.text(line)
        }
        this.close(depth)
      }
    }
  }

  open({
    tag,
    style,
    value = true,
    href,
  }: {
    tag?: string
    style?: string
    value?: true | string
    href?: string
  }): void {
    const outer = this.#formats.at(-1)!
    const opensLink = href !== undefined && isAllowedLinkAddress(href)
    this.#formats.push({
      tag,
      styles: style ? { ...outer.styles, [style]: value } : outer.styles,
      href: opensLink ? href : outer.href,
      linkStart: opensLink ? this.pieces.length : outer.linkStart,
    })
  }

  /** Closes the innermost element of this tag and what is still open inside it; a stray closing tag does nothing. */
  closeTag(tag: string): void {
    const index = this.#formats.findLastIndex(format => format.tag === tag)
    if (index > 0) this.close(index)
  }

  close(depth: number): void {
    while (this.#formats.length > depth) {
      const format = this.#formats.at(-1)!
      if (format.href !== undefined && format.href !== this.#formats.at(-2)!.href) this.#nameMediaLink(format)
      this.#formats.pop()
    }
  }

  /** A link around nothing but a video would vanish with its address: it gets the video's name as its text. */
  #nameMediaLink({ href, linkStart }: Format): void {
    const inside = this.pieces.slice(linkStart)
    if (inside.some(piece => piece.type === 'link' && piece.href === href)) return
    if (inside.some(piece => piece.type === 'inlineImage' || (piece.type === 'media' && piece.href === href)))
      return
    const media = inside.findLast(piece => piece.type === 'media' || piece.type === 'link')
    if (!media) return
    if (media.type === 'link') this.pieces.push({ type: 'text', text: ' ', styles: {} })
    const name = media.type === 'media' ? media.props.name : media.content.map(item => item.text).join('')
    this.text(name.trim() || href!)
  }
}

function appendText(items: InlinePiece[] | TextItem[], text: string, styles: InlineStyles): void {
  const last = items.at(-1)
  if (last?.type === 'text' && haveSameStyles(last.styles, styles)) last.text += text
  else (items as TextItem[]).push({ type: 'text', text, styles: { ...styles } })
}

export function haveSameStyles(a: InlineStyles, b: InlineStyles): boolean {
  if (a === b) return true
  const names = Object.keys(a)
  return names.length === Object.keys(b).length && names.every(name => a[name] === b[name])
}
