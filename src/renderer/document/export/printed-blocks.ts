import { parseMultiTableDocument } from '../../../shared/multi-table/index.ts'
import { codeHighlighter } from '../../markdown-view/code-highlighter.ts'
import { renderDiagram } from '../../markdown-view/draw-diagram.ts'
import { buildPrintTable } from '../../multi-table/index.ts'
import { loadPdfPages } from '../../preview/index.ts'
import { diagramPicture } from '../blocks/code-tools.ts'
import { strictHttpUrl } from '../blocks/link-preview.ts'
import type { DocumentEditor } from '../document-schema.ts'

/** Blocks that look otherwise on paper, where nothing can be clicked, scrolled or dark. */

type Block = NonNullable<ReturnType<DocumentEditor['getBlock']>>
type Print = (element: HTMLElement, block: Block, editor: DocumentEditor) => Promise<void> | void

const MAX_PDF_PAGES = 50

const PRINTED: Readonly<Record<string, Print>> = {
  '[data-multi-table-block]': (element, block) => {
    const outcome = block.type === 'multiTable' && parseMultiTableDocument(block.props.document)
    if (!outcome || outcome.kind === 'invalid') {
      throw new Error('An embedded table could not be prepared for PDF export.')
    }
    element.replaceChildren(buildPrintTable(outcome.document))
  },
  'button[data-link-preview-style]': (button, block) => {
    const url = block.type === 'linkPreview' && strictHttpUrl(block.props.url)
    if (!url) return
    const link = document.createElement('a')
    link.className = button.className
    link.dataset.linkPreviewStyle = button.dataset.linkPreviewStyle
    link.href = url
    link.append(...button.childNodes)
    button.replaceWith(link)
  },
  '.corvana-code-block-mermaid-image': async (image, block) => {
    if (!document.documentElement.classList.contains('dark')) return
    const { markup } = diagramPicture(await renderDiagram(codeOf(block), 'neutral'))
    ;(image as HTMLImageElement).src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup)}`
  },
  'pre:not([hidden]) > code.document-code': async (code, block) => {
    if (block.type !== 'codeBlock') return
    // The page's own colours lie over its text, and aren't copied with it.
    const lines = await codeHighlighter.highlight(codeOf(block), block.props.language)
    if (!lines) return
    const parts = lines.flatMap((line, index) => [
      ...(index > 0 ? ['\n'] : []),
      ...line.map(({ content, style }) => {
        const part = document.createElement('span')
        part.textContent = content
        part.style.color = style?.['--shiki-light'] ?? ''
        return part
      }),
    ])
    code.replaceChildren(...parts)
  },
  '.bn-pdf-preview': async (preview, block, editor) => {
    const { name, url } = block.props as { name: string; url: string }
    try {
      const drawPages = await loadPdfPages()
      const address = (await editor.resolveFileUrl?.(url)) ?? url
      preview.replaceChildren(...(await drawPages(address, MAX_PDF_PAGES)))
    } catch (error) {
      console.warn('The pages of a PDF file could not be printed.', error)
      preview.replaceChildren(name || 'PDF document')
    }
  },
  'audio, video': (media, block) => {
    media.replaceWith((block.props as { name?: string }).name || 'Media file')
  },
}

export async function printBlocks(copy: HTMLElement, editor: DocumentEditor): Promise<void> {
  const printed = Object.entries(PRINTED).flatMap(([selector, print]) =>
    [...copy.querySelectorAll<HTMLElement>(selector)].map(element => {
      const id = element.closest<HTMLElement>('.bn-block-outer')?.dataset.id
      const block = id === undefined ? undefined : editor.getBlock(id)
      return block && print(element, block, editor)
    }),
  )
  await Promise.all(printed)
}

function codeOf({ content }: Block): string {
  return Array.isArray(content) ? content.map(item => ('text' in item ? item.text : '')).join('') : ''
}
