const NUMBER = /^\s*(?:NUM)?PAGES?\b/
/** Stand for the number and the count until the pages are there. */
const [PAGE, COUNT] = ['\ue000', '\ue001']

/** For a field that numbers or counts pages. The file has the number of the page that it was saved on. */
export function numberMark(field: string): string | undefined {
  if (!NUMBER.test(field)) return undefined
  return field.includes('NUM') ? COUNT : PAGE
}

export function writePageNumbers(pages: readonly Element[]): void {
  for (const [index, page] of pages.entries()) {
    for (const edge of page.querySelectorAll('header, footer')) {
      edge.innerHTML = edge.innerHTML.replaceAll(PAGE, `${index + 1}`).replaceAll(COUNT, `${pages.length}`)
    }
  }
}
