import { strFromU8, strToU8 } from 'fflate'

/** An address of a picture as the kits write it, with what they were given in its place. */
const KEPT = /(src="|href="|url\('?)data:([\w.+/-]+);base64,(cGljdHVyZS[\w+/=]+)("|'?\))/g

/**
 * Holds the pictures of a file while a kit reads it. A logo or a background is on each of a hundred pages, where the kits
 * would write it a hundred times.
 */
export class KeptPictures {
  readonly #pictures = new Map<string, Uint8Array>()

  /** What the kit is given instead. */
  keep(picture: Uint8Array): Uint8Array {
    const sign = `picture ${this.#pictures.size}`
    this.#pictures.set(btoa(sign), picture)
    return strToU8(sign)
  }

  /** Every picture that is in the page, once. */
  restore(page: string): string {
    const styles = new Map<string, string>()
    const restored = page.replace(
      KEPT,
      (whole, before: string, type: string, sign: string, after: string) => {
        const picture = this.#pictures.get(sign)
        if (!picture) return whole
        const address = () => `data:${type};base64,${btoa(strFromU8(picture, true))}`
        // Styles have no say in where a drawing gets its picture.
        if (before === 'href="') return before + address() + after
        const name = `picture-${sign.replace(/\W/g, '')}`
        if (!styles.has(name)) {
          styles.set(name, `:root{--${name}:url(${address()})}img.${name}{content:var(--${name})}`)
        }
        return before === 'src="' ? `class="${name}"` : `var(--${name})`
      },
    )
    return `${restored}<style>${[...styles.values()].join('')}</style>`
  }
}
