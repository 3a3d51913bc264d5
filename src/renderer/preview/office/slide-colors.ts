import { within } from './elements.ts'

const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006/main'

/** The colours of a presentation, by the names that slides give them. */
export function themeColors(theme: Document): ReadonlyMap<string, string> {
  const colors = [...(within(theme, 'clrScheme')[0]?.children ?? [])].flatMap(({ children, localName }) => {
    const color = children[0]?.getAttribute('lastClr') ?? children[0]?.getAttribute('val') ?? ''
    const use = localName.replace('lt', 'bg').replace('dk', 'tx')
    return [localName, use].map(name => [name, color] as const)
  })
  return new Map(colors)
}

function makeColor(slide: Document, value: string): Element {
  const color = slide.createElementNS(DRAWING, 'a:srgbClr')
  color.setAttribute('val', value)
  return color
}

/** The kit passes over what makes a colour lighter, darker or transparent. */
function mixColor(color: Element, theme: ReadonlyMap<string, string>): void {
  const name = color.getAttribute('val') ?? ''
  const plain = theme.get(name) ?? name
  if (color.childElementCount === 0 || !/^[\da-f]{6}$/i.test(plain)) return
  const share = (change: string, usual: number) => {
    const value = within(color, change)[0]?.getAttribute('val')
    return value ? Number(value) / 100_000 : usual
  }
  const tint = share('tint', 1)
  const rest = tint * share('lumMod', 1) * share('shade', 1)
  const white = 1 - tint + share('lumOff', 0)
  const parts = plain.match(/../g)!.map(part => Number.parseInt(part, 16) * rest + 255 * white)
  const digits = [...parts, 255 * share('alpha', 1)].map(part =>
    Math.min(255, Math.round(part)).toString(16).padStart(2, '0'),
  )
  color.replaceWith(makeColor(color.ownerDocument, digits.join('')))
}

const colorIn = (element: Element | undefined) =>
  [...(element?.getElementsByTagName('*') ?? [])].find(({ localName }) => /^s\w+Clr$/.test(localName))

/**
 * For a shape that says nothing of its ground the kit takes the colour of its line, and for its text the colour of the
 * ground, where nobody can read it.
 */
export function restoreColors(slide: Document, theme: ReadonlyMap<string, string>): void {
  for (const name of ['schemeClr', 'srgbClr']) for (const color of within(slide, name)) mixColor(color, theme)
  const fillOf = (color: Element | undefined) => {
    const fill = slide.createElementNS(DRAWING, 'a:solidFill')
    if (color) fill.append(color.cloneNode(true))
    return fill
  }
  for (const shape of within(slide, 'sp')) {
    const [look] = within(shape, 'spPr')
    const [usual] = within(shape, 'fillRef')
    const own = [...(look?.children ?? [])].find(({ localName }) => localName.endsWith('Fill'))
    const ground = own ?? (usual?.getAttribute('idx') === '0' ? undefined : usual)
    if (look && ground?.localName === 'blipFill') {
      // It draws no picture but those that are nothing else.
      const picture = slide.createElementNS(shape.namespaceURI, 'p:pic')
      picture.append(look.cloneNode(true))
      shape.before(picture)
    }
    if (ground?.localName !== 'solidFill') look?.prepend(fillOf(colorIn(ground)))
    usual?.remove()
    const [text] = within(shape, 'txBody')
    if (!text || within(text, 'defRPr').some(colorIn)) continue
    const letters = slide.createElementNS(DRAWING, 'a:defRPr')
    letters.append(fillOf(colorIn(within(shape, 'fontRef')[0]) ?? makeColor(slide, '000000')))
    text.prepend(letters)
  }
}
