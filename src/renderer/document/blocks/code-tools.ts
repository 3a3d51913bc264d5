/*
 * Holds what is done with a code block's source outside its view: choosing its language, saving
 * its diagram, and preparing diagrams and formulas for drawing. A download takes the same path
 * through `diagramPicture` as the preview does.
 */
import { ipc } from '../../base/ipc.ts'
import { toast } from '../../controls/toast.tsx'
import { renderDiagram } from '../../markdown-view/draw-diagram.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { codeStateOf } from './code-state.ts'

const PREVIEWABLE_CODE_LANGUAGES = new Set(['katex', 'latex', 'mermaid', 'tex'])

export const isPreviewable = (language: string) => PREVIEWABLE_CODE_LANGUAGES.has(language)

export function chooseCodeLanguage(editor: DocumentEditor, blockId: string, language: string): void {
  // The block may be gone by the time a language is chosen.
  if (!editor.getBlock(blockId)) return
  const { modes, pinned } = codeStateOf(editor)
  // Mode and pin are noted before the update, so a view that is built during it can find them.
  if (isPreviewable(language)) modes.set(blockId, 'split')
  pinned.add(blockId)
  editor.updateBlock(blockId, { type: 'codeBlock', props: { displayMath: false, language } })
  editor.setTextCursorPosition(blockId, 'end')
  editor.focus()
}

/** Drawn once more for light ground, whatever the page looks like. */
export async function downloadDiagram(source: string): Promise<void> {
  try {
    const picture = diagramPicture(await renderDiagram(source, 'neutral'))
    // `btoa` refuses characters above 255. As UTF-8 bytes, `é` becomes two characters that it
    // accepts.
    const bytes = new TextEncoder().encode(picture.markup)
    await ipc.client.workspace.saveAttachment({
      data: btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join('')),
      suggestedName: 'mermaid-diagram.svg',
    })
  } catch (error) {
    console.warn('A diagram could not be saved.', error)
    toast.error('The diagram could not be saved.')
  }
}

export interface DiagramPicture {
  markup: string
  maxWidth: string | undefined
  /** Width to height, as styles have it. */
  proportion: string
}

/** A drawing as a picture of its own, which is stricter about its markup than a page. */
export function diagramPicture(drawing: string): DiagramPicture {
  // Read as HTML, which forgives an unclosed `<br>`, and written as XML below, which closes it.
  const svg = new DOMParser().parseFromString(drawing, 'text/html').querySelector('svg')
  if (!svg) throw new Error('The diagram has no drawing.')
  if (!svg.hasAttribute('preserveAspectRatio')) svg.setAttribute('preserveAspectRatio', 'xMidYMid meet')
  // A view box of `0 0 400 300` gives `400 / 300`. A missing or unreadable one fails the test for
  // positive numbers, and 16 to 9 stands in.
  const [, , width = 0, height = 0] = (svg.getAttribute('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  return {
    markup: new XMLSerializer().serializeToString(svg),
    maxWidth: /max-width:\s*([\d.]+px)/.exec(svg.getAttribute('style') ?? '')?.[1],
    proportion: width > 0 && height > 0 ? `${width} / ${height}` : '16 / 9',
  }
}

/** What stands between the marks that make a formula of it elsewhere. */
export function formulaSource(text: string): string {
  const source = text.trim()
  // Both `$$x^2$$` and `\[x^2\]` give `x^2`. With a mark at one end alone, the text stays whole.
  const inner = /^\$\$([\s\S]*)\$\$$/.exec(source) ?? /^\\\[([\s\S]*)\\\]$/.exec(source)
  return inner ? inner[1]!.trim() : source
}
