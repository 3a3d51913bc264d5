import { createStyleSpec, createStyleSpecFromTipTapMark, defaultStyleSpecs } from '@blocknote/core'
import { type Mark, markInputRule } from '@tiptap/core'

/** A style that is one element around its text. */
function elementStyle<const Type extends string>(type: Type, element: string) {
  const render = () => {
    const dom = document.createElement(element)
    return { dom, contentDOM: dom }
  }
  return createStyleSpec(
    { type, propSchema: 'boolean' },
    { parse: node => (node.localName === element ? true : undefined), render, toExternalHTML: render },
  )
}

/** A look that is typed as in Markdown. The kit's own rules would also take the asterisks of "2 * 3 * 4" and "*.txt and *.md". */
function typedStyle<Style extends { implementation: { mark: Mark } }>(
  style: Style,
  ...signs: string[]
): Style {
  const mark = style.implementation.mark.extend({
    addInputRules() {
      return signs.map(sign => {
        const [character] = sign
        const inner = `[^\\s${character}](?:[^${character}]*[^\\s${character}])?`
        const opening = [...sign].map(part => `\\${part}`).join('')
        return markInputRule({
          find: new RegExp(`(?:^|\\s)(${opening}(${inner})${opening})$`),
          type: this.type,
        })
      })
    },
  })
  return { ...style, implementation: { ...style.implementation, mark } }
}

function renderAbbreviation(expansion: string) {
  const dom = document.createElement('abbr')
  dom.title = expansion
  return { dom, contentDOM: dom }
}

export const documentStyleSpecs = {
  ...defaultStyleSpecs,
  bold: typedStyle(defaultStyleSpecs.bold, '**', '__'),
  italic: typedStyle(defaultStyleSpecs.italic, '*', '_'),
  strike: typedStyle(defaultStyleSpecs.strike, '~~'),
  // The kit lets code have no other style, and its rule for the second backtick takes what stands before the first one.
  code: createStyleSpecFromTipTapMark(
    defaultStyleSpecs.code.implementation.mark.extend({
      addInputRules() {
        const typed = markInputRule({ find: /(?<!`)`([^`]+)`$/, type: this.type })
        return [typed, ...(this.parent?.() ?? []).slice(1)]
      },
      excludes: 'code',
    }),
    'boolean',
  ),
  highlight: elementStyle('highlight', 'mark'),
  subscript: elementStyle('subscript', 'sub'),
  superscript: elementStyle('superscript', 'sup'),
  small: elementStyle('small', 'small'),
  keyboard: elementStyle('keyboard', 'kbd'),
  abbreviation: createStyleSpec(
    { type: 'abbreviation', propSchema: 'string' },
    {
      parse: node => (node.localName === 'abbr' ? (node.getAttribute('title') ?? '') : undefined),
      render: renderAbbreviation,
      toExternalHTML: renderAbbreviation,
    },
  ),
}
