import { createStyleSpec, createStyleSpecFromTipTapMark, defaultStyleSpecs } from '@blocknote/core'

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

function renderAbbreviation(expansion: string) {
  const dom = document.createElement('abbr')
  dom.title = expansion
  return { dom, contentDOM: dom }
}

export const documentStyleSpecs = {
  ...defaultStyleSpecs,
  // The kit lets code have no other style.
  code: createStyleSpecFromTipTapMark(
    defaultStyleSpecs.code.implementation.mark.extend({ excludes: 'code' }),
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
