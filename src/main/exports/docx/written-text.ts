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
 * A long document has thousands of paragraphs and few looks. The kit makes a dozen objects out of every look that it is
 * given, which takes longer than all the rest: here it is asked for each look once, and only the texts differ.
 */
const looks = new Map<string, Xml[]>()

function lookOf(tag: 'w:pPr' | 'w:rPr', options: object, write: () => XmlComponent): Xml[] {
  const key = tag + JSON.stringify(options)
  let look = looks.get(key)
  if (!look) {
    const [parts] = Object.values(write().prepForXml({ stack: [] } as unknown as Context)!) as [Xml[]]
    look = parts.filter(part => tag in part)
    looks.set(key, look)
  }
  return look
}

class WrittenElement extends XmlComponent {
  readonly #xml: Xml

  constructor(tag: string, parts: unknown[]) {
    super(tag)
    this.#xml = { [tag]: parts }
  }

  override prepForXml(): Xml {
    return this.#xml
  }
}

const KEEP_BLANKS = { _attr: { 'xml:space': 'preserve' } }

/** A line of text, which may begin below the one before it. */
export function textRun(text: string, look: IRunOptions, isBelow = false): ParagraphChild {
  const parts = lookOf('w:rPr', look, () => new TextRun({ ...look, text: '' }))
  const lineBreak = isBelow ? [{ 'w:br': {} }] : []
  const run = new WrittenElement('w:r', [...parts, ...lineBreak, { 'w:t': [KEEP_BLANKS, text] }])
  return run as unknown as ParagraphChild
}

export function paragraphOf(children: readonly ParagraphChild[], look: IParagraphOptions): Paragraph {
  const written = children.map(child => (child instanceof WrittenElement ? child.prepForXml() : undefined))
  // The kit notes the addresses of links while it writes their paragraph.
  if (written.includes(undefined)) return new Paragraph({ ...look, children })
  const parts = lookOf('w:pPr', look, () => new Paragraph({ ...look, children: [textRun('', {})] }))
  return new WrittenElement('w:p', [...parts, ...written]) as unknown as Paragraph
}
