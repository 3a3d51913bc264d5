import type { Token, Tokens } from 'marked'
import type { DocumentLexer, FootnoteToken, MathToken } from './document-lexer.ts'
import { BLOCK_TAGS, decodeEntities, type HtmlTag, readHtmlTag } from './html-text.ts'
import { InlineBuilder, type InlinePiece, type MediaPiece } from './inline-builder.ts'
import { STYLE_OF_ELEMENT } from './marks.ts'

/**
 * Tags that only carry looks or structure: they go, what they hold stays. A name that HTML doesn't know is no tag but
 * text, such as the placeholder in "npm install <package>".
 */
const PLAIN_TAGS = new Set(
  (
    'a abbr address article aside audio base bdi bdo big blockquote body br button canvas caption center cite col ' +
    'colgroup data datalist dd details dfn dialog dir div dl dt embed fieldset figcaption figure font footer form ' +
    'frame frameset g h1 h2 h3 h4 h5 h6 head header hgroup hr html iframe img input label legend li link main map ' +
    'menu meta meter nav nobr noframes noscript object ol optgroup option output p param path picture pre progress q ' +
    'rect rp rt ruby samp script search section select source span style summary svg table tbody td template ' +
    'textarea tfoot th thead time title tr track ul var video wbr'
  ).split(' '),
)

/** Reads the tokens of one text. Where its lines wrap, a blank takes the place of the line end. */
export function readInline(tokens: Token[], mediaAsLinks = false): InlinePiece[] {
  const builder = new InlineBuilder(mediaAsLinks)
  addTokens(builder, tokens)
  // The blank before a comment would stand before the next word, too.
  if (tokens.at(-1)?.raw.startsWith('<!--')) builder.trimEnd()
  builder.close(1)
  return builder.pieces
}

/** The text of an image's description. */
export function plainText(tokens: Token[]): string {
  return readInline(tokens, true)
    .map(piece => {
      if (piece.type === 'text') return piece.text
      if (piece.type === 'link') return piece.content.map(item => item.text).join('')
      if (piece.type === 'inlineImage') return piece.props.name
      return piece.type === 'inlineMath' ? `$${piece.props.expression}$` : ''
    })
    .join('')
}

function addTokens(builder: InlineBuilder, tokens: Token[]): void {
  for (const [index, token] of tokens.entries()) {
    switch (token.type) {
      case 'text': {
        let text = token.raw.replace(/(?:(?<![ \t])[ \t]+)?\n[ \t]*/g, ' ')
        const above = tokens[index - 1]
        const isBelowComment = above?.raw.startsWith('<!--') && builder.isAtLineStart
        // Blanks beside a line break are the source's, not the text's.
        if (isLineBreak(above) || isBelowComment) text = text.replace(/^[ \t]+/, '')
        if (isLineBreak(tokens[index + 1])) text = text.replace(/(?<![ \t])[ \t]+$/, '')
        builder.text(decodeEntities(text))
        break
      }
      case 'escape':
        builder.text((token as Tokens.Escape).text)
        break
      case 'codespan':
        addStyled(builder, 'code', () => builder.text((token as Tokens.Codespan).text))
        break
      case 'documentFootnote':
        addStyled(builder, 'superscript', () => builder.text(`[${(token as FootnoteToken).label}]`))
        break
      case 'documentMath':
        builder.math((token as MathToken).expression)
        break
      case 'br':
        builder.lineBreak()
        break
      case 'link': {
        const link = token as Tokens.Link
        const depth = builder.depth
        builder.open({ href: decodeEntities(link.href) })
        addTokens(builder, link.tokens)
        builder.close(depth)
        break
      }
      case 'image':
        builder.media(imagePiece(token as Tokens.Image))
        break
      case 'html':
        addTag(builder, token.raw)
        break
      default: {
        const style = STYLE_OF_ELEMENT.get(token.type)
        if (style) addStyled(builder, style, () => addTokens(builder, (token as Tokens.Strong).tokens))
        // A box of a to-do item is read with its item.
        else if (token.type !== 'checkbox') builder.text(decodeEntities(token.raw))
      }
    }
  }
}

function isLineBreak(token: Token | undefined): boolean {
  return token?.type === 'br' || (token?.type === 'html' && /^<br\b/i.test(token.raw))
}

function addStyled(builder: InlineBuilder, style: string, add: () => void): void {
  const depth = builder.depth
  builder.open({ style })
  add()
  builder.close(depth)
}

function imagePiece(image: Tokens.Image): MediaPiece {
  const caption = image.title ? decodeEntities(image.title) : undefined
  return {
    type: 'media',
    blockType: 'image',
    props: { url: decodeEntities(image.href), name: plainText(image.tokens), caption },
  }
}

function addTag(builder: InlineBuilder, html: string): void {
  const tag = readHtmlTag(html)
  // Comments and declarations are not for readers.
  if (!tag) return
  // Blocks inside a line of text, such as a list in a table's cell, become lines.
  if (BLOCK_TAGS.has(tag.name)) builder.startLine()
  if (!STYLE_OF_ELEMENT.has(tag.name) && !PLAIN_TAGS.has(tag.name)) builder.text(html)
  else if (tag.closing) builder.closeTag(tag.name)
  else openTag(builder, tag)
}

/** Starts what a tag stands for, up to its closing tag; breaks and media are whole by themselves. */
export function openTag(builder: InlineBuilder, tag: HtmlTag): void {
  const { name: tagName } = tag
  const source = tag.attribute('src')
  if (tagName === 'br') builder.lineBreak()
  else if (tagName === 'img') builder.media(imageOfTag(tag))
  else if (source && ['audio', 'source', 'video'].includes(tagName)) {
    const isAudio = tagName === 'audio' || tag.attribute('type')?.startsWith('audio/')
    builder.media({ type: 'media', blockType: isAudio ? 'audio' : 'video', props: { url: source, name: '' } })
  } else if (tagName === 'span' && tag.attribute('data-corvana-inline-math') !== undefined) {
    builder.math(tag.attribute('data-corvana-inline-math')!)
  } else if (tagName === 'abbr') {
    builder.open({ tag: tagName, style: 'abbreviation', value: tag.attribute('title') ?? '' })
  } else if (tagName === 'a') builder.open({ tag: tagName, href: tag.attribute('href') })
  else if (STYLE_OF_ELEMENT.has(tagName)) builder.open({ tag: tagName, style: STYLE_OF_ELEMENT.get(tagName) })
}

function imageOfTag(tag: HtmlTag): MediaPiece {
  const size = (name: string) => {
    const pixels = Number(tag.attribute(name)?.replace(/px$/, ''))
    return pixels > 0 && Number.isFinite(pixels) ? pixels : undefined
  }
  return {
    type: 'media',
    blockType: 'image',
    props: {
      url: tag.attribute('src') ?? '',
      name: tag.attribute('alt') ?? '',
      caption: tag.attribute('title'),
      height: size('height'),
      previewWidth: size('width'),
    },
  }
}

/** No link is looked for in more: every line asks anew. */
export const MAX_LINKED_LINES = 12

/**
 * How many of the lines, from the first on, are held together by one link, picture, tag or piece of code. Every line of
 * a paragraph is a block of its own, but an address must not be torn apart, nor code turned inside out.
 */
export function linkedLineCount(lines: string[], lexer: DocumentLexer): number {
  const [first] = lines
  if (lines.length < 2 || !mayContinue(first!)) return 1
  const text = lines.join('\n')
  const end = findWholeToken(lexer.inline(text), first!.length)
  return end === undefined ? 1 : text.slice(0, end).split('\n').length
}

function mayContinue(text: string): boolean {
  if (!/[[<`]/.test(text)) return false
  if ((text.match(/`+/g)?.length ?? 0) % 2 === 1) return true
  const open = text.match(/\[/g)?.length ?? 0
  const closed = text.match(/\]/g)?.length ?? 0
  return (
    open > closed ||
    text.lastIndexOf('<') > text.lastIndexOf('>') ||
    text.lastIndexOf('](') > text.lastIndexOf(')')
  )
}

const WHOLE_TOKENS = new Set(['codespan', 'html', 'image', 'link'])

/** Where the token ends that must not be divided at this position. */
function findWholeToken(tokens: Token[], position: number, start = 0): number | undefined {
  for (const token of tokens) {
    const end = start + token.raw.length
    if (position < end) {
      if (WHOLE_TOKENS.has(token.type)) return end
      if (!('tokens' in token) || !token.tokens) return undefined
      return findWholeToken(token.tokens, position, start + token.raw.indexOf(String(token.text)))
    }
    start = end
  }
  return undefined
}
