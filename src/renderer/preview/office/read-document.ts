import { parseAsync, renderDocument } from 'docx-preview'
import { OfficeFileError } from './office-file.ts'
import { markPageNumbers, writePageNumbers } from './page-numbers.ts'
import { BEGINNING, framePage, type Paper } from './paper.ts'

interface Markup {
  ns?: string
  tagName: string
  className?: string
  style?: Record<string, string> | string
  children?: (Markup | Node | string)[]
}

const OPTIONS = {
  className: 'docx',
  experimental: false,
  ignoreLastRenderedPageBreak: false,
  // HTML that the document embeds.
  renderAltChunks: false,
  // The frame has no origin, and sees no other addresses.
  useBase64URL: true,
}

const isWebLink = (href: string) => /^(?:https?|mailto):/i.test(href)

/** Makes the elements in a document that is never shown: nothing that they name is loaded. */
function elementMaker(page: Document): (markup: Markup | Node | string) => Node {
  const make = (markup: Markup | Node | string): Node => {
    if (typeof markup === 'string') return page.createTextNode(markup)
    if (markup instanceof Node) return markup
    const { children = [], className, ns, style, tagName, ...properties } = markup
    if (tagName === '#comment') return page.createComment('')
    if (tagName === '#fragment') {
      const fragment = page.createDocumentFragment()
      fragment.append(...children.map(make))
      return fragment
    }
    const element = ns ? page.createElementNS(ns, tagName) : page.createElement(tagName)
    if (className) element.setAttribute('class', className)
    if (typeof style === 'string') element.setAttribute('style', style)
    else if (style) Object.assign((element as HTMLElement).style, style)
    for (const [name, value] of Object.entries(properties)) {
      if (value !== undefined) Object.assign(element, { [name]: value })
    }
    element.append(...children.map(make))
    return element
  }
  return make
}

const PAGE_GAP = 24

export async function readPaper(content: ArrayBuffer): Promise<Paper> {
  const page = document.implementation.createHTMLDocument('')
  const options = { ...OPTIONS, h: elementMaker(page) }
  const nodes = await parseAsync(content, options)
    .then(parsed => {
      for (const { rootElement } of parsed.parts as { rootElement?: object }[]) {
        if (rootElement) markPageNumbers(rootElement)
      }
      return renderDocument(parsed, options)
    })
    .catch(error => {
      throw new OfficeFileError('damaged', { cause: error })
    })
  page.body.append(...nodes)
  for (const link of page.querySelectorAll('a')) {
    const address = link.getAttribute('href') ?? ''
    if (isWebLink(address)) continue
    // A place within the document would be looked for outside of its frame.
    link.removeAttribute('href')
    if (address.startsWith('#')) link.dataset.place = address.slice(1)
  }
  const sheets = [...page.querySelectorAll<HTMLElement>('section.docx')]
  writePageNumbers(sheets)
  const width = Math.max(...sheets.map(sheet => widthInPixels(sheet.style.width)), 400)
  const styles = `.docx-wrapper{background:none;padding:${PAGE_GAP}px;gap:${PAGE_GAP}px}
.docx-wrapper>section.docx{margin:0;box-shadow:0 0 0 1px #0002,0 1px 3px #0002}`
  // After the document's own styles, which it comes with.
  const html = framePage(`${page.body.innerHTML}<style>${styles}</style>`, '')
  const paper = { fits: false, html, width: width + 2 * PAGE_GAP }
  if (sheets.length <= BEGINNING) return paper
  for (const sheet of sheets.slice(BEGINNING)) sheet.remove()
  return { ...paper, beginning: framePage(`${page.body.innerHTML}<style>${styles}</style>`, '') }
}

const PIXELS: Record<string, number> = { cm: 96 / 2.54, in: 96, mm: 96 / 25.4, pt: 96 / 72, px: 1 }

function widthInPixels(length: string): number {
  const [, number, unit] = /^([\d.]+)([a-z]+)$/.exec(length) ?? []
  return number && unit ? Number(number) * (PIXELS[unit] ?? 1) : 0
}
