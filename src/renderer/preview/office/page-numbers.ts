/** As much of the library's elements as a field is made of. */
interface Part {
  charType?: string
  children?: Part[]
  fieldRun?: boolean
  text?: string
  type?: string
}

const NUMBER = /^\s*(?:NUM)?PAGES?\b/
/** Stand for the number and the count until the pages are there. */
const [PAGE, COUNT] = ['\ue000', '\ue001']

/** The library leaves page numbers out, or draws the one that the file was saved with on every page. */
export function markPageNumbers(part: Part): void {
  let isNumber = false
  part.children = part.children?.filter(child => {
    if (!child.fieldRun) {
      markPageNumbers(child)
      return !isNumber
    }
    const field = child.children?.find(({ text = '' }) => NUMBER.test(text))?.text
    const isEnd = child.children?.some(({ charType }) => charType === 'end')
    if (isEnd || field !== undefined) isNumber = !isEnd
    if (field !== undefined) {
      child.fieldRun = false
      child.children = [{ text: field.includes('NUM') ? COUNT : PAGE, type: 'text' }]
    }
    return true
  })
}

export function writePageNumbers(pages: readonly Element[]): void {
  for (const [index, page] of pages.entries()) {
    for (const edge of page.querySelectorAll('header, footer')) {
      edge.innerHTML = edge.innerHTML.replaceAll(PAGE, `${index + 1}`).replaceAll(COUNT, `${pages.length}`)
    }
  }
}
