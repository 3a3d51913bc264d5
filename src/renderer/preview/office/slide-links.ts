import { isWebLink } from './paper.ts'

/** They hold the places of links while the kit writes the text of a slide. No text has them. */
const [START, MIDDLE, END] = ['\ufdd0', '\ufdd1', '\ufdd2']
const MARKED = new RegExp(`${START}(\\d+)${MIDDLE}([^${END}]*)${END}`, 'g')

const EMU_PER_PIXEL = 9525

const children = (element: Element | undefined, name: string) =>
  [...(element?.children ?? [])].filter(({ localName }) => localName === name)

const escapeAddress = (address: string) => address.replace(/[&"<>]/g, letter => `&#${letter.charCodeAt(0)};`)

/**
 * The kit that draws slides drops their links. It reads each slide, and then the addresses that belong to it, with a
 * parser that it is given: this one marks what is linked, and `restore` makes links of the marks.
 */
export class SlideLinks {
  readonly #addresses: string[] = []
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
    }
    return parsed
  }

  #mark(slide: Document, relationships: Document): void {
    const addresses = new Map(
      [...relationships.documentElement.children].map(relationship => [
        relationship.getAttribute('Id'),
        relationship.getAttribute('Target') ?? '',
      ]),
    )
    for (const link of slide.getElementsByTagNameNS('*', 'hlinkClick')) {
      const address = addresses.get(link.getAttribute('r:id')) ?? ''
      if (!isWebLink(address)) continue
      const owner = link.parentElement!
      if (owner.localName === 'cNvPr') {
        this.#areas[this.#areas.length - 1] += areaOf(owner.parentElement!.parentElement!, address)
        continue
      }
      const [text] = children(owner.parentElement ?? undefined, 't')
      if (!text?.textContent) continue
      text.textContent = `${START}${this.#addresses.length}${MIDDLE}${text.textContent}${END}`
      this.#addresses.push(address)
    }
  }

  restore(slides: readonly string[]): string[] {
    return slides.map((slide, index) =>
      slide
        .replace(MARKED, (_, link: string, text: string) => {
          const address = this.#addresses[Number(link)]
          return address ? `<a href="${escapeAddress(address)}">${text}</a>` : text
        })
        .replace(/<\/div>\s*$/, end => (this.#areas[index] ?? '') + end),
    )
  }
}

/** Nothing for what lies in a group, whose places count from elsewhere. */
function areaOf(shape: Element, address: string): string {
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
  return `<a href="${escapeAddress(address)}" style="position:absolute;z-index:40000;${place}"></a>`
}
