/** What a PDF shows instead of the page. The main process prints the page, and only this is seen of it. */

export type PrintKind = 'document' | 'multi-table'

export interface PrintRoot {
  element: HTMLElement
  remove: () => void
}

const styleOf = (kind: PrintKind) => `
@page { size: A4 ${kind === 'document' ? 'portrait' : 'landscape'}; margin: 16mm; }
@media screen { [data-workspace-print-root] { display: none; } }
@media print {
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
}`

export function createPrintRoot(kind: PrintKind): PrintRoot {
  if (document.querySelector('[data-workspace-print-root]'))
    throw new Error('Another PDF export is already in progress.')
  const style = document.createElement('style')
  style.textContent = styleOf(kind)
  const element = document.createElement('div')
  element.dataset.workspacePrintRoot = ''
  element.dataset.workspacePrintKind = kind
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
  await document.fonts.ready
  const images = [...element.querySelectorAll('img')].filter(image => image.src !== '')
  for (const image of images) image.loading = 'eager'
  // One that can't be shown leaves its place empty.
  await Promise.allSettled(images.map(image => image.decode()))
}
