import { SideMenuExtension } from '@blocknote/core/extensions'
import type { DocumentEditor } from './document-schema.ts'
import { focusText } from './focus-text.ts'

/** Moves a block by itself, as its handle would. */
export function dragBlock(
  editor: DocumentEditor,
  event: { clientY: number; dataTransfer: DataTransfer | null },
  blockId: string,
): void {
  const sideMenu = editor.getExtension(SideMenuExtension)
  const block = editor.getBlock(blockId)
  if (!sideMenu || !block) return
  sideMenu.blockDragStart(event, block as never)
  const listening = new AbortController()
  const end = () => {
    listening.abort()
    // The text takes the block first.
    setTimeout(() => {
      sideMenu.blockDragEnd()
      focusText(editor)
    })
  }
  // What was dragged is drawn anew in its new place, and the browser doesn't tell an element that is gone.
  for (const type of ['dragend', 'drop', 'pointermove']) {
    window.addEventListener(type, end, { capture: true, signal: listening.signal })
  }
}
