import { WebLinksAddon } from '@xterm/addon-web-links'
import type { Terminal } from '@xterm/xterm'
import { ipc } from '../base/ipc.ts'
import { isMac } from '../controls/is-mac.ts'
import { openLocalFile } from '../files/open-link.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'
import { terminalFileLinks } from './terminal-file-links.ts'
import type { WrittenFolders } from './written-folders.ts'

/** An address, or a file of the project, under the pointer. */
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
  folders: WrittenFolders,
  pointed: (link: PointedLink | undefined) => void,
): void {
  const whenMeant =
    <Target>(open: (target: Target) => void) =>
    ({ button, ctrlKey, detail, metaKey }: MouseEvent, target: Target) => {
      const isMeant = button === 0 && detail < 2 && (isMac ? metaKey : ctrlKey)
      if (!isMeant) return
      // The pointer doesn't leave a terminal that gives way to the page.
      pointed(undefined)
      open(target)
    }
  const activate = whenMeant<string>(url => void window.open(url, '_blank', 'noreferrer'))
  const show = ({ clientX, clientY }: MouseEvent, target: string) => {
    const { height, left, top, width } = terminal.element!.getBoundingClientRect()
    pointed({ target, x: (clientX - left) / width, y: (clientY - top) / height })
  }
  // As the web reads it: letters that only look alike show, and nothing turns the direction of the text.
  const hover = (event: MouseEvent, url: string) => show(event, URL.parse(url)?.href ?? url)
  const leave = () => pointed(undefined)
  // Those that a program marks as links; the others are found by their form.
  terminal.options.linkHandler = { activate, hover, leave }
  terminal.loadAddon(new WebLinksAddon(activate, { hover, leave, urlRegex: WEB_ADDRESS }))
  terminal.registerLinkProvider(
    terminalFileLinks(terminal, {
      activate: whenMeant(({ line, path }) => openLocalFile(path, line)),
      findFile: async filePath =>
        (await ipc.client.workspace.isWorkspaceFilePathContained({ filePath })).path,
      hover: show,
      leave,
      foldersAt: row => {
        const root = getWorkspace()?.rootPath
        // Also a program that was started elsewhere may name files from there, as tools for several packages do.
        return root === undefined ? [] : [...folders.at(row), root]
      },
    }),
  )
}
