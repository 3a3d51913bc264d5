import { WebLinksAddon } from '@xterm/addon-web-links'
import type { Terminal } from '@xterm/xterm'
import { isMac } from '../controls/is-mac.ts'

/** An address under the pointer. */
export interface PointedLink {
  /** Where a click leads. A program may have printed any other text over it. */
  target: string
  /** The pointer's place in the terminal, in parts of its size. */
  x: number
  y: number
}

/**
 * What a text around an address would mark its end with is left out. The kit's own pattern ends at each bracket, also at
 * those that belong to the address, as in those of encyclopedias.
 */
export const WEB_ADDRESS =
  /https?:\/\/(?:[^\s"'!*(){}|\\^<>`]|\([^\s"'()<>]*\))*(?:[^\s"':,.!?{}|\\^~[\]`()<>]|\([^\s"'()<>]*\))/i

/** Clicks alone select text and place the program's cursor, so an address opens with the key that other terminals ask for. */
export function openTerminalLinks(
  terminal: Terminal,
  pointed: (link: PointedLink | undefined) => void,
): void {
  const activate = ({ button, ctrlKey, detail, metaKey }: MouseEvent, url: string) => {
    const isMeant = button === 0 && detail < 2 && (isMac ? metaKey : ctrlKey)
    if (!isMeant) return
    // The pointer doesn't leave a terminal that gives way to the page.
    pointed(undefined)
    window.open(url, '_blank', 'noreferrer')
  }
  const hover = ({ clientX, clientY }: MouseEvent, url: string) => {
    const { height, left, top, width } = terminal.element!.getBoundingClientRect()
    // As the web reads it: letters that only look alike show, and nothing turns the direction of the text.
    const target = URL.parse(url)?.href ?? url
    pointed({ target, x: (clientX - left) / width, y: (clientY - top) / height })
  }
  const leave = () => pointed(undefined)
  // Those that a program marks as links; the others are found by their form.
  terminal.options.linkHandler = { activate, hover, leave }
  terminal.loadAddon(new WebLinksAddon(activate, { hover, leave, urlRegex: WEB_ADDRESS }))
}
