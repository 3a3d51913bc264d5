import {
  type IParagraphOptions,
  type IRunOptions,
  Paragraph,
  type ParagraphChild,
  TextRun,
  XmlComponent,
} from 'docx'

type Context = Parameters<XmlComponent['prepForXml']>[0]
type Xml = NonNullable<ReturnType<XmlComponent['prepForXml']>>

/**
 * A long document has thousands of paragraphs and few looks. The kit makes dozens of objects of each paragraph, which
 * takes longer than all the rest: here it is asked for every look once, and the text is written around it.
 */
const looks = new Map<string, string>()

function lookOf(tag: 'w:pPr' | 'w:rPr', options: object, write: () => XmlComponent): string {
  const key = tag + JSON.stringify(options)
  let look = looks.get(key)
  if (look === undefined) {
    const [parts] = Object.values(write().prepForXml({ stack: [] } as unknown as Context)!) as [Xml[]]
    look = parts
      .filter(part => tag in part)
      .map(xmlOf)
      .join('')
    looks.set(key, look)
  }
  return look
}

/** An element as the kit describes it: with its attributes and other elements, but without text. */
function xmlOf(element: Xml): string {
  const [[tag, content]] = Object.entries(element) as [[string, Xml | Xml[]]]
  let attributes = ''
  let inside = ''
  for (const part of [content].flat()) {
    if ('_attr' in part) {
      for (const [name, value] of Object.entries(part._attr as object))
        attributes += ` ${name}="${escaped(String(value))}"`
    } else if (Object.keys(part).length > 0) inside += xmlOf(part)
  }
  return inside === '' ? `<${tag}${attributes}/>` : `<${tag}${attributes}>${inside}</${tag}>`
}

const ENTITIES: Readonly<Record<string, string>> = {
  '"': '&quot;',
  '&': '&amp;',
  "'": '&apos;',
  '<': '&lt;',
  '>': '&gt;',
}

/** No file may hold the other control characters, in whatever form. */
function escaped(text: string): string {
  return text.replace(/[&"'<>\0-\x08\v\f\x0e-\x1f]/g, character => ENTITIES[character] ?? '')
}

/** The kit passes on what is marked so. Nothing else in a document is: all its text is escaped. */
const MARKS = /<!\[CDATA\[|\]\]>/g

export const withoutMarks = (documentXml: string) => documentXml.replace(MARKS, '')

class WrittenElement extends XmlComponent {
  readonly xml: string

  /** By its name the kit knows that a cell ends with a paragraph, and adds no empty one. */
  constructor(xml: string, name = '') {
    super(name)
    this.xml = xml
  }

  override prepForXml(): Xml {
    return { '': { _cdata: this.xml } }
  }
}

/** How runs look, as `textRun` takes it. */
export const runLook = (options: IRunOptions): string =>
  lookOf('w:rPr', options, () => new TextRun({ ...options, text: '' }))

/** A line of text, which may begin below the one before it. */
export function textRun(text: string, look = '', isBelow = false): ParagraphChild {
  const lineBreak = isBelow ? '<w:br/>' : ''
  const run = `<w:r>${look}${lineBreak}<w:t xml:space="preserve">${escaped(text)}</w:t></w:r>`
  return new WrittenElement(run) as unknown as ParagraphChild
}

export function paragraphOf(children: readonly ParagraphChild[], look: IParagraphOptions): Paragraph {
  // The kit notes the addresses of links while it writes their paragraph.
  if (!children.every(child => child instanceof WrittenElement)) return new Paragraph({ ...look, children })
  const parts = lookOf('w:pPr', look, () => new Paragraph({ ...look, children: [textRun('')] }))
  const text = children.map(({ xml }) => xml).join('')
  return new WrittenElement(`<w:p>${parts}${text}</w:p>`, 'w:p') as unknown as Paragraph
}
