import { isWebLink } from './paper.ts'

/** They hold the places of links while the kit writes the text of a slide. No text has them. */
const [START, MIDDLE, END] = ['\ufdd0', '\ufdd1', '\ufdd2']
const MARKED = new RegExp(`${START}(\\d+)${MIDDLE}([^${END}]*)${END}`, 'g')

/** The whole text around a mark. A link alone would stand on a line of its own there. */
const AROUND = new RegExp(`>([^<>]*${START}[^<>]*)<`, 'g')

const EMU_PER_PIXEL = 9525

const children = (element: Element | undefined, name: string) =>
  [...(element?.children ?? [])].filter(({ localName }) => localName === name)

const escapeAddress = (address: string) => address.replace(/[&"<>]/g, letter => `&#${letter.charCodeAt(0)};`)

const targetsOf = (relationships: Document) =>
  new Map(
    [...relationships.documentElement.children].map(element => [
      element.getAttribute('Id'),
      element.getAttribute('Target') ?? '',
    ]),
  )

const fileName = (path: string | undefined) => path?.slice(path.lastIndexOf('/') + 1)

/**
 * The kit that draws slides drops their links. It reads each slide, and then the addresses that belong to it, with a
 * parser that it is given: this one marks what is linked, and `restore` makes links of the marks.
 */
export class SlideLinks {
  /** What the links say besides their text. */
  readonly #links: string[] = []
  #presentation: Document | undefined
  /** The files of the slides, in their order. */
  #files: (string | undefined)[] = []
  /** For each slide, links on whole pictures and shapes. */
  readonly #areas: string[] = []
  #slide: Document | undefined

  parseFromString(xml: string, type: string): Document {
    const parsed = new DOMParser().parseFromString(xml, type as DOMParserSupportedType)
    const { localName } = parsed.documentElement
    if (localName === 'sld') {
      this.#slide = parsed
      this.#areas.push('')
    } else if (localName === 'Relationships' && this.#slide) {
      this.#mark(this.#slide, parsed)
      this.#slide = undefined
    } else if (localName === 'presentation') {
      this.#presentation = parsed
    } else if (localName === 'Relationships' && this.#presentation) {
      const targets = targetsOf(parsed)
      const slides = [...this.#presentation.getElementsByTagNameNS('*', 'sldId')]
      this.#files = slides.map(slide => fileName(targets.get(slide.getAttribute('r:id'))))
      this.#presentation = undefined
    }
    return parsed
  }

  #mark(slide: Document, relationships: Document): void {
    const targets = targetsOf(relationships)
    for (const link of slide.getElementsByTagNameNS('*', 'hlinkClick')) {
      const target = targets.get(link.getAttribute('r:id')) ?? ''
      const place = this.#files.indexOf(fileName(target))
      if (!isWebLink(target) && place === -1) continue
      const attributes = isWebLink(target) ? `href="${escapeAddress(target)}"` : `data-place="slide-${place}"`
      const owner = link.parentElement!
      if (owner.localName === 'cNvPr') {
        this.#areas[this.#areas.length - 1] += areaOf(owner.parentElement!.parentElement!, attributes)
        continue
      }
      const [text] = children(owner.parentElement ?? undefined, 't')
      if (!text?.textContent) continue
      text.textContent = `${START}${this.#links.length}${MIDDLE}${text.textContent}${END}`
      this.#links.push(attributes)
    }
  }

  restore(slides: readonly string[]): string[] {
    return slides.map((slide, index) =>
      slide
        .replace('<div', `<div id="slide-${index}"`)
        .replace(AROUND, '><span>$1</span><')
        .replace(MARKED, (_, link: string, text: string) => {
          const attributes = this.#links[Number(link)]
          return attributes ? `<a ${attributes}>${text}</a>` : text
        })
        .replace(/<\/div>\s*$/, end => (this.#areas[index] ?? '') + end),
    )
  }
}

/** Nothing for what lies in a group, whose places count from elsewhere. */
function areaOf(shape: Element, attributes: string): string {
  if (shape.parentElement?.localName !== 'spTree') return ''
  const [transform] = children(children(shape, 'spPr')[0], 'xfrm')
  const [offset] = children(transform, 'off')
  const [extent] = children(transform, 'ext')
  const pixels = (element: Element | undefined, name: string) =>
    Number(element?.getAttribute(name)) / EMU_PER_PIXEL
  const [left, top] = [pixels(offset, 'x'), pixels(offset, 'y')]
  const [width, height] = [pixels(extent, 'cx'), pixels(extent, 'cy')]
  if (!(width > 0 && height > 0)) return ''
  const place = `left:${left}px;top:${top}px;width:${width}px;height:${height}px`
  return `<a ${attributes} style="position:absolute;z-index:40000;${place}"></a>`
}
