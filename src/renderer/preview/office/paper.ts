/** Pages or slides as they go into a frame of their own. */
export interface Paper {
  /** A whole HTML page. */
  html: string
  /** The first pages of a long file, which show while the whole of it is laid out. */
  beginning?: string
  /** In pixels, before it is fitted into the Task. */
  width: number
  /** Unknown until it is laid out. */
  height?: number
  /** Links lead from one place in it to another, also where its height is known. */
  hasPlaces?: boolean
  /** Slides grow with the Task, as wide as it is; pages of text keep their size. */
  fits: boolean
}

/** Other addresses of a file's lead nowhere from here. */
export const isWebLink = (address: string) => /^(?:https?|mailto):/i.test(address)

/** Files with more pages begin with the first of them. */
export const BEGINNING = 4

/**
 * The content comes from a stranger's file: the frame runs no scripts and has no origin, and this keeps it from loading
 * anything that the file doesn't hold itself.
 */
const POLICY = "default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'"

export function framePage(body: string, styles: string): string {
  return `<!doctype html><html><head><meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}"><base target="_blank">
<style>html,body{margin:0;overflow:hidden;background:transparent}${styles}</style></head><body>${body}</body></html>`
}
