import { attributeOf, make } from './elements.ts'

const partOf = (element: Element, name: string) =>
  [...element.children].find(({ localName }) => localName === name) ?? make(element, name)

function rename(element: Element, name: string): Element {
  const renamed = make(element, name)
  while (element.firstChild) renamed.append(element.firstChild)
  element.replaceWith(renamed)
  return renamed
}

/** Signs that stand above a letter, as they are by themselves. */
const SIGNS: Readonly<Record<string, string>> = {
  '\u0300': '`',
  '\u0301': '´',
  '\u0302': '^',
  '\u0303': '~',
  '\u0304': '¯',
  '\u0305': '¯',
  '\u0307': '˙',
  '\u0308': '¨',
  '\u20d7': '→',
}

/** The library fails where a formula says nothing of itself. */
const described = (formula: Element) => formula.prepend(partOf(formula, `${formula.localName}Pr`))

/** Formulas that the library leaves out, made of those that it knows. */
export const FORMULAS: Readonly<Record<string, (formula: Element) => void>> = {
  acc(formula) {
    const sign = attributeOf(partOf(partOf(formula, 'accPr'), 'chr'), 'val') || '\u0302'
    const group = rename(formula, 'groupChr')
    const look = make(group, 'groupChrPr')
    look.append(make(group, 'chr', '', SIGNS[sign] ?? sign), make(group, 'vertJc', '', 'bot'))
    group.prepend(look)
  },
  bar: described,
  d: described,
  groupChr: described,
  limUpp(formula) {
    rename(partOf(formula, 'lim'), 'sup')
    rename(formula, 'sSup')
  },
  sSubSup(formula) {
    const [base, below, above] = ['e', 'sub', 'sup'].map(name => partOf(formula, name))
    const inner = make(formula, 'sSub')
    inner.append(base!, below!)
    const outer = rename(formula, 'sSup')
    outer.replaceChildren(make(outer, 'e', inner), above!)
  },
}
