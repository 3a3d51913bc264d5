import { platformObject, refuseTheRest } from './unavailable.ts'

type ItemContent = string | Blob

/** What one copy put on the clipboard, in one or more media types. */
export class ClipboardItem {
  readonly #contents: Record<string, ItemContent | Promise<ItemContent>>

  constructor(contents: Record<string, ItemContent | Promise<ItemContent>>) {
    this.#contents = contents
  }

  get types(): string[] {
    return Object.keys(this.#contents)
  }

  async getType(type: string): Promise<Blob> {
    const content = await this.#contents[type]
    if (content === undefined) throw new Error(`The clipboard holds no ${type}.`)
    return typeof content === 'string' ? new Blob([content], { type }) : content
  }
}
refuseTheRest(ClipboardItem)

let items: ClipboardItem[] = []

/** The application's own: the browser's pages have another one, and neither is the desktop's. */
export const clipboard = platformObject('clipboard', {
  clear() {
    items = []
  },
  has: async (type: string) => items.some(item => item.types.includes(type)),
  read: async () => items,
  async readText() {
    const item = items.find(({ types }) => types.includes('text/plain'))
    return item ? (await item.getType('text/plain')).text() : ''
  },
  async write(written: ClipboardItem[]) {
    items = written
  },
  async writeText(text: string) {
    items = [new ClipboardItem({ 'text/plain': text })]
  },
})
