import { isWebLink } from './paper.ts'
import { restoreColors, themeColors } from './slide-colors.ts'
import { restoreText } from './slide-text.ts'

/** They hold the places of links while the kit writes the text of a slide. No text has them. */
const [START, MIDDLE, END] = ['\ufdd0', '\ufdd1', '\ufdd2']
const MARKED = new RegExp(`${START}(\\d+)${MIDDLE}([^${START}${END}]*)${END}`, 'g')

/** The whole text around a mark. A link alone would stand on a line of its own there. */
const AROUND = new RegExp(`>([^<>${START}]*${START}[^<>]*)<`, 'g')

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
 * parser that it is given: this one marks what is linked, and `restore` makes links of the marks. On the way it mends the
 * text and the colours that the kit would get wrong.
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
  #theme: ReadonlyMap<string, string> = new Map()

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
    if (localName === 'theme') this.#theme = themeColors(parsed)
    if (/^sld(?:Layout|Master)?$/.test(localName)) {
      restoreText(parsed, this.#areas.length)
      restoreColors(parsed, this.#theme)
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

interface Box {
  height: number
  left: number
  top: number
  width: number
}

const pixels = (element: Element | undefined, name: string) =>
  Number(element?.getAttribute(name) ?? 0) / EMU_PER_PIXEL

function transformOf(shape: Element): Element | undefined {
  const [properties = shape] = [...children(shape, 'spPr'), ...children(shape, 'grpSpPr')]
  return children(properties, 'xfrm')[0]
}

function boxOf(transform: Element | undefined, offsetName: string, extentName: string): Box {
  const [offset] = children(transform, offsetName)
  const [extent] = children(transform, extentName)
  return {
    height: pixels(extent, 'cy'),
    left: pixels(offset, 'x'),
    top: pixels(offset, 'y'),
    width: pixels(extent, 'cx'),
  }
}

/** A group has measures of its own for what lies in it. */
function placeInGroup(box: Box, group: Element): Box {
  const transform = transformOf(group)
  const outside = boxOf(transform, 'off', 'ext')
  const inside = boxOf(transform, 'chOff', 'chExt')
  const across = inside.width > 0 ? outside.width / inside.width : 1
  const down = inside.height > 0 ? outside.height / inside.height : 1
  return {
    height: box.height * down,
    left: outside.left + (box.left - inside.left) * across,
    top: outside.top + (box.top - inside.top) * down,
    width: box.width * across,
  }
}

/** A link as large as the shape, where the slide shows it. */
export function areaOf(shape: Element, attributes: string): string {
  let box = boxOf(transformOf(shape), 'off', 'ext')
  for (let group = shape.parentElement; group?.localName === 'grpSp'; group = group.parentElement)
    box = placeInGroup(box, group)
  const { height, left, top, width } = box
  if (!(width > 0 && height > 0)) return ''
  const place = `left:${left}px;top:${top}px;width:${width}px;height:${height}px`
  return `<a ${attributes} style="position:absolute;z-index:40000;${place}"></a>`
}
