import { createStyleSpec, createStyleSpecFromTipTapMark, defaultStyleSpecs } from '@blocknote/core'
import { type Mark, markInputRule } from '@tiptap/core'
import type { MarkStyle } from '../../shared/document/index.ts'
import { inPattern, MARKS } from './markdown/marks.ts'

/** A style that is one element around its text. */
function elementStyle<const Type extends MarkStyle>(type: Type) {
  const { element } = MARKS.get(type)!
  const render = () => {
    const dom = document.createElement(element)
    return { dom, contentDOM: dom }
  }
  const style = createStyleSpec(
    { type, propSchema: 'boolean' },
    { parse: node => (node.localName === element ? true : undefined), render, toExternalHTML: render },
  )
  return typedStyle(style)
}

/** A look that is typed as in Markdown. The kit's own rules would also take the asterisks of "2 * 3 * 4" and "*.txt and *.md". */
function typedStyle<Style extends { config: { type: string }; implementation: { mark: Mark } }>(
  style: Style,
): Style {
  const { signs = [] } = MARKS.get(style.config.type)!
  const mark = style.implementation.mark.extend({
    addInputRules() {
      return signs.map(sign => {
        const [signs, character] = [inPattern(sign), inPattern(sign[0]!)]
        const inner = `[^\\s${character}](?:[^${character}]*[^\\s${character}])?`
        return markInputRule({
          find: new RegExp(`(?:^|\\s)(${signs}(${inner})${signs})$`),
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
  bold: typedStyle(defaultStyleSpecs.bold),
  italic: typedStyle(defaultStyleSpecs.italic),
  strike: typedStyle(defaultStyleSpecs.strike),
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
  highlight: elementStyle('highlight'),
  subscript: elementStyle('subscript'),
  superscript: elementStyle('superscript'),
  small: elementStyle('small'),
  keyboard: elementStyle('keyboard'),
  abbreviation: createStyleSpec(
    { type: 'abbreviation', propSchema: 'string' },
    {
      parse: node => (node.localName === 'abbr' ? (node.getAttribute('title') ?? '') : undefined),
      render: renderAbbreviation,
      toExternalHTML: renderAbbreviation,
    },
  ),
} satisfies Record<MarkStyle | 'abbreviation' | 'backgroundColor' | 'textColor', unknown>
