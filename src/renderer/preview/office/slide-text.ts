import { within } from './elements.ts'
import { SHRINKS } from './slide-fit.ts'

/** Turns what the kit leaves out of a slide, or draws twice or too large, into what it draws right. */
export function restoreText(slide: Document, number: number): void {
  // What older programs don't know is there a second time for them, mostly as a picture.
  for (const choices of within(slide, 'AlternateContent')) {
    const newer = [...choices.children].find(({ localName }) => localName === 'Choice')
    const isText = within(newer, 't').some(({ textContent }) => textContent.trim() !== '')
    for (const form of [...choices.children]) if ((form === newer) !== isText) form.remove()
  }
  for (const field of within(slide, 'fld')) {
    const run = slide.createElementNS(field.namespaceURI, 'a:r')
    run.append(...field.childNodes)
    if (field.getAttribute('type') === 'slidenum') {
      for (const text of within(run, 't')) text.textContent = `${number}`
    }
    field.replaceWith(run)
  }
  for (const cell of within(slide, 'tc')) {
    const make = (name: string) => slide.createElementNS(cell.namespaceURI, `a:${name}`)
    // The kit writes the paragraphs of a cell one behind the other.
    for (const paragraph of within(cell, 'p').slice(1)) paragraph.prepend(make('br'))
    // It looks elsewhere for what a cell says of its columns and rows.
    const [look = make('tcPr')] = within(cell, 'tcPr')
    for (const name of ['hMerge', 'vMerge']) look.setAttribute(name, cell.getAttribute(name) ?? '0')
    for (const name of ['gridSpan', 'rowSpan']) {
      const span = make(name)
      span.setAttribute('val', cell.getAttribute(name) ?? '1')
      look.append(span)
    }
    cell.append(look)
  }
  // Text that was shrunk into its box keeps its own size in the file.
  for (const fit of within(slide, 'normAutofit')) {
    const scale = Number(fit.getAttribute('fontScale') ?? 100_000) / 100_000
    const body = fit.parentElement?.parentElement
    for (const letters of body?.querySelectorAll('[sz]') ?? []) {
      letters.setAttribute('sz', `${Math.round(Number(letters.getAttribute('sz')) * scale)}`)
    }
    within(body ?? undefined, 't')[0]?.prepend(SHRINKS)
  }
}
