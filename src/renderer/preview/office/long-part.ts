import { readXml, type XmlElement } from './xml.ts'

const decoder = new TextDecoder()

/** A long list of elements. They stay as the file has them until somebody looks. */
export class LongPart {
  /** All but the list. */
  readonly frame: string
  readonly #bytes: Uint8Array
  /** Where the elements begin, and where the last one ends. */
  readonly #edges: number[]

  constructor(bytes: Uint8Array, list: string, name: string) {
    const [, prefix = ''] = /<([\w.-]+:)?\w/.exec(decoder.decode(bytes.subarray(0, 1000))) ?? []
    const first = (tag: string, from: number) => placesOf(bytes, tag, from, 1)[0] ?? bytes.length
    const start = first(`<${prefix}${list}`, 0)
    this.#edges = placesOf(bytes, `<${prefix}${name}`, start)
    const end = first(`</${prefix}${list}`, this.#edges.at(-1) ?? start)
    this.#edges.push(end)
    this.#bytes = bytes
    this.frame = this.#decode(0, this.#edges[0]) + this.#decode(end)
  }

  get count(): number {
    return this.#edges.length - 1
  }

  text(index: number): string {
    return this.#decode(this.#edges[index]!, this.#edges[index + 1])
  }

  read(index: number): XmlElement | undefined {
    return index < this.count ? readXml(this.text(index)) : undefined
  }

  #decode(start: number, end?: number): string {
    return decoder.decode(this.#bytes.subarray(start, end))
  }
}

/** Where tags begin, among bytes that nobody has decoded. */
function placesOf(bytes: Uint8Array, tag: string, from: number, most = Number.POSITIVE_INFINITY): number[] {
  const letters = new TextEncoder().encode(tag)
  const places: number[] = []
  for (let at = from; at < bytes.length && places.length < most; at++) {
    let length = 0
    while (length < letters.length && bytes[at + length] === letters[length]) length++
    // A name can begin as another does.
    if (length === letters.length && /[\s/>]/.test(String.fromCharCode(bytes[at + length]!))) places.push(at)
  }
  return places
}
