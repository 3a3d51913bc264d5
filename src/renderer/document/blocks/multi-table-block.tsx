/*
 * Makes the table block from two specs: one supplies parsing and export, the other the React view,
 * and the result is the first with the second's `render`. The block's content is the text in its
 * `document` prop, which arrives from a copied block or a fenced code element and leaves as the
 * latter.
 */
import { COLORS_DEFAULT, createBlockSpec, defaultProps, parseDefaultProps } from '@blocknote/core'
import { createReactBlockSpec } from '@blocknote/react'
import { codeElementLanguage, codeElementOf, findCodeElement } from './code-element.ts'
import { MultiTableBlockView } from './MultiTableBlockView.tsx'
import { canonicalMultiTableText, MULTI_TABLE_LANGUAGE } from './multi-table-text.ts'

const CONFIG = {
  type: 'multiTable' as const,
  propSchema: { document: { default: '' as string }, backgroundColor: defaultProps.backgroundColor },
  content: 'none' as const,
}
/**
 * Given to both specs, so that they agree on how the block behaves.
 */
const META = { isolating: true, selectable: false }

/** Read and copied as text, and shown with the editor of tables. */
export function createMultiTableBlockSpec() {
  const spec = createBlockSpec(CONFIG, {
    meta: META,
    runsBefore: ['codeBlock'],
    parse: element => {
      const { backgroundColor } = parseDefaultProps(element)
      const copied = element.getAttribute('data-document')
      if (copied !== null)
        return { document: canonicalMultiTableText(decodeCopiedDocument(copied)), backgroundColor }
      const code = findCodeElement(element)
      if (!code || codeElementLanguage(code) !== MULTI_TABLE_LANGUAGE) return undefined
      // Text that is no valid table comes back unchanged, so the block still holds it.
      return { document: canonicalMultiTableText(code.textContent ?? ''), backgroundColor }
    },
    // A placeholder that the returned spec replaces with the React view.
    render: () => ({ dom: document.createElement('div') }),
    toExternalHTML: ({ props }) => {
      const { dom } = codeElementOf(MULTI_TABLE_LANGUAGE, props.document)
      if (props.backgroundColor !== 'default') {
        dom.dataset.backgroundColor = props.backgroundColor
        dom.style.backgroundColor = COLORS_DEFAULT[props.backgroundColor]?.background ?? props.backgroundColor
      }
      return { dom }
    },
  })()
  const { implementation } = createReactBlockSpec(CONFIG, {
    meta: META,
    render: MultiTableBlockView as never,
  })()
  return { ...spec, implementation: { ...spec.implementation, render: implementation.render } }
}

/** A copied block carries its text as it is; encoded text is decoded. JSON never starts with a percent sign. */
function decodeCopiedDocument(text: string): string {
  // An opening brace is escaped as `%7B`, so encoded JSON is told by its first character.
  if (!text.startsWith('%')) return text
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
