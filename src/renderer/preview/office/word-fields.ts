import { attributeOf, make, within } from './elements.ts'
import { numberMark } from './page-numbers.ts'

/** What is chosen in the field of a form, which has no text for it. */
function choiceIn(field: Element): string {
  const [choice] = ['checked', 'result', 'default'].flatMap(name => within(field, name))
  const value = attributeOf(choice, 'val')
  if (within(field, 'checkBox').length > 0) return choice && !/^(?:0|false|off)$/.test(value) ? '☒' : '☐'
  return attributeOf(within(field, 'listEntry')[Number(value)], 'val')
}

/**
 * Leaves of each field what it reads as. It consists of runs: an edge, how it is made up, an edge, what it came to, an
 * edge.
 */
export function readFields(elements: readonly Element[], isNumbered: boolean): void {
  const open: { code: string; isShown: boolean; isShownAround: boolean }[] = []
  for (const element of elements) {
    const field = open.at(-1)
    const { localName } = element
    if (localName === 'p' && field && !field.isShown) {
      // An edge is missing. Better too much text than too little.
      open.length = 0
    } else if (localName === 't' && field && !field.isShown) {
      element.remove()
    } else if (localName === 'fldSimple') {
      const mark = isNumbered && numberMark(attributeOf(element, 'instr'))
      if (mark) element.replaceChildren(make(element, 'r', make(element, 't', mark)))
    } else if (localName === 'instrText') {
      if (field) field.code += element.textContent
      element.remove()
    } else if (localName === 'fldChar') {
      const type = attributeOf(element, 'fldCharType')
      const mark = field && isNumbered && numberMark(field.code)
      if (type === 'begin') {
        open.push({ code: '', isShown: false, isShownAround: field?.isShown ?? true })
      } else if (field) field.isShown = field.isShownAround && !mark
      if (type === 'end') open.pop()
      const text = type === 'begin' ? choiceIn(element) : type === 'end' && mark
      element.replaceWith(...(text ? [make(element, 't', text)] : []))
    }
  }
}
