/** What a PDF shows instead of the page. The main process prints the page, and only this is seen of it. */

export type PrintKind = 'document' | 'multi-table'

export interface PrintRoot {
  element: HTMLElement
  remove: () => void
}

/**
 * The text without what is there to edit it, as wide as the paper, and nothing cut in two that belongs together. Boxes that
 * stretch take the browser three times as long to bring onto pages, and leave single last lines on the next one.
 */
const DOCUMENT_STYLE = `
  [data-workspace-print-root] * { animation: none !important; transition: none !important; }
  [data-workspace-print-root] :is(.workspace-document-editor, .bn-root, .bn-editor) { width: 100% !important; max-width: none !important; height: auto !important; margin: 0 !important; padding: 0 !important; overflow: visible !important; background: #fff !important; }
  [data-workspace-print-root] :is(.bn-side-menu, .bn-table-handle, .bn-heading-section-trigger, .bn-resize-handle, .bn-toggle-button, .bn-add-file-button, .document-image-hover-toolbar, .corvana-code-block-toolbar, .document-table-column-resize-indicator, .column-resize-handle, [data-multi-table-viewport-border], button:empty, select) { display: none !important; }
  [data-workspace-print-root] [data-placeholder]::after { content: none !important; }
  [data-workspace-print-root] .bn-heading-section-collapsed { display: block !important; }
  [data-workspace-print-root] .bn-block-outer { content-visibility: visible !important; }
  [data-workspace-print-root] .bn-block-outer:not(.document-callout-block) > .bn-block,
  [data-workspace-print-root] .bn-block-content:is([data-content-type='heading'], [data-content-type='paragraph']) { display: block; }
  [data-workspace-print-root] :is(img, video, figure, blockquote, pre, tr, .corvana-code-block-preview) { break-inside: avoid; }
  [data-workspace-print-root] :is(pre, pre *) { white-space: pre-wrap !important; overflow-wrap: anywhere; overflow: visible !important; }
  [data-workspace-print-root] .corvana-code-block-preview { overflow: visible !important; }
  [data-workspace-print-root] .katex-display > .katex { white-space: normal; }
  [data-workspace-print-root] img { max-width: 100%; max-height: 240mm; }
  [data-workspace-print-root] .bn-pdf-preview { display: block !important; height: auto !important; min-height: 0 !important; overflow: visible !important; background: none !important; border: none !important; }
  [data-workspace-print-root] .bn-pdf-preview img { display: block; width: 100%; margin-bottom: 4mm; border: 1px solid #d9d9d9; }
  [data-workspace-print-root] .bn-block-outer:has(> .bn-block > [data-content-type='heading']) { break-after: avoid; }
  [data-workspace-print-root] .tableWrapper { width: 100% !important; margin-left: 0 !important; padding: 0 !important; overflow: visible !important; }
  [data-workspace-print-root] .tableWrapper table { max-width: 100%; }
  [data-workspace-print-root] thead { display: table-header-group; }
`

const styleOf = (kind: PrintKind) => `
@page { size: A4 ${kind === 'document' ? 'portrait' : 'landscape'}; margin: 16mm; }
@media screen { [data-workspace-print-root] { display: none; } }
@media print {
  /* The margins of the paper, too, whatever the page is. */
  :root { color-scheme: light !important; }
  html, body { width: auto !important; height: auto !important; overflow: visible !important; background: #fff !important; }
  body > :not([data-workspace-print-root]) { display: none !important; }
  [data-workspace-print-root] { width: 100%; color: #202020; background: #fff; print-color-adjust: exact; color-scheme: light; }
  .workspace-print-table-title { margin: 0 0 16px; font-size: 22px; font-weight: 650; }
  .workspace-print-table { width: 100%; border-collapse: collapse; table-layout: fixed; font-size: 12px; }
  .workspace-print-table thead { display: table-header-group; }
  .workspace-print-table tr { break-inside: avoid; }
  .workspace-print-table :is(th, td) { padding: 8px 10px; border: 1px solid #d9d9d9; text-align: left; vertical-align: top; white-space: pre-wrap; overflow-wrap: anywhere; }
  .workspace-print-option { display: inline-block; margin: 0 4px 2px 0; padding: 1px 7px; border-radius: 5px; font-weight: 500; }
  .workspace-print-table th { background: #f5f5f5; font-weight: 600; }
  ${kind === 'document' ? DOCUMENT_STYLE : ''}
}`

export function createPrintRoot(kind: PrintKind): PrintRoot {
  if (document.querySelector('[data-workspace-print-root]'))
    throw new Error('Another PDF export is already in progress.')
  const style = document.createElement('style')
  style.textContent = styleOf(kind)
  const element = document.createElement('div')
  element.dataset.workspacePrintRoot = ''
  element.dataset.workspacePrintKind = kind
  element.ariaHidden = 'true'
  // Paper is light, whatever the page is.
  element.className = 'light'
  document.head.append(style)
  document.body.append(element)
  return {
    element,
    remove: () => {
      style.remove()
      element.remove()
    },
  }
}

/** Fonts and pictures that are not there yet would be missing on paper. */
export async function waitForPrintMedia({ element }: PrintRoot): Promise<void> {
  if (CHINESE.test(element.textContent)) await addPrintFont(element)
  await document.fonts.ready
  const images = [...element.querySelectorAll('img')].filter(image => image.src !== '')
  for (const image of images) image.loading = 'eager'
  // One that can't be shown leaves its place empty.
  await Promise.allSettled(images.map(image => image.decode()))
}

const PRINT_FONT = 'Corvana Print CJK'
const CHINESE = /[\u2e80-\u9fff\uf900-\ufaff\ufe30-\ufe4f\uff00-\uffef]/
const CHINESE_RANGE = 'U+2E80-9FFF, U+F900-FAFF, U+FE30-FE4F, U+FF00-FFEF'

let printFont: Promise<unknown> | undefined

/** Not every machine has Chinese letters, and a PDF has to bring its own along. */
async function addPrintFont(element: HTMLElement): Promise<void> {
  printFont ??= import('./print-font.ts').then(({ PRINT_FONT_FILES }) =>
    Promise.all(
      Object.entries(PRINT_FONT_FILES).map(async ([weight, address]) => {
        const face = new FontFace(PRINT_FONT, `url(${JSON.stringify(address)})`, {
          unicodeRange: CHINESE_RANGE,
          weight,
        })
        document.fonts.add(await face.load())
      }),
    ),
  )
  try {
    await printFont
  } catch (error) {
    // The next export tries again; this one has whatever the machine has.
    printFont = undefined
    console.warn('The font for Chinese text could not be loaded.', error)
    return
  }
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT, text =>
    CHINESE.test(text.nodeValue ?? '') ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP,
  )
  const written = new Set<HTMLElement>()
  while (texts.nextNode()) written.add(texts.currentNode.parentElement!)
  const families = [...written].map(place => [place, getComputedStyle(place).fontFamily] as const)
  for (const [place, family] of families) place.style.fontFamily = `"${PRINT_FONT}", ${family}`
}
