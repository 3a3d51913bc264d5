/*
 * Defines a table block that holds its whole content as one text in the `document` prop. Parsing
 * takes that text from a copied block's `data-document` attribute or from a code element in the
 * table language, and passes it through `canonicalMultiTableText`. Rendering parses it again into
 * a plain HTML table, and export writes it as a code element that parsing can read back.
 */
import { COLORS_DEFAULT, createBlockSpec, defaultProps, parseDefaultProps } from '@blocknote/core'
import { cellValueText, parseMultiTableDocument } from '../../../shared/multi-table/index.ts'
import { codeElementLanguage, codeElementOf, findCodeElement } from './code-element.ts'
import { canonicalMultiTableText, MULTI_TABLE_LANGUAGE } from './multi-table-text.ts'

export const createMultiTableBlockSpec = createBlockSpec(
  {
    type: 'multiTable' as const,
    propSchema: { document: { default: '' as string }, backgroundColor: defaultProps.backgroundColor },
    content: 'none' as const,
  },
  {
    meta: { isolating: true, selectable: false },
    runsBefore: ['codeBlock'],
    parse: element => {
      const { backgroundColor } = parseDefaultProps(element)
      const copied = element.getAttribute('data-document')
      // Compared with null, since an empty attribute also marks a copied block.
      if (copied !== null)
        return { document: canonicalMultiTableText(decodeCopiedDocument(copied)), backgroundColor }
      const code = findCodeElement(element)
      // Undefined leaves code in other languages to the code block, which this runs before.
      if (!code || codeElementLanguage(code) !== MULTI_TABLE_LANGUAGE) return undefined
      return { document: canonicalMultiTableText(code.textContent ?? ''), backgroundColor }
    },
    render: ({ props }) => {
      const dom = document.createElement('div')
      dom.dataset.multiTableBlock = ''
      dom.contentEditable = 'false'
      dom.append(readOnlyTable(props.document))
      return { dom }
    },
    toExternalHTML: ({ props }) => {
      const { dom } = codeElementOf(MULTI_TABLE_LANGUAGE, props.document)
      if (props.backgroundColor !== 'default') {
        dom.dataset.backgroundColor = props.backgroundColor
        // A known colour name becomes its background shade; another value is used as CSS directly.
        // The data attribute keeps the name itself.
        dom.style.backgroundColor = COLORS_DEFAULT[props.backgroundColor]?.background ?? props.backgroundColor
      }
      return { dom }
    },
  },
)

/** A copied block carries its text as it is; encoded text is decoded. JSON never starts with a percent sign. */
function decodeCopiedDocument(text: string): string {
  if (!text.startsWith('%')) return text
  try {
    return decodeURIComponent(text)
  } catch {
    // A malformed escape such as `%zz` makes decoding throw; the text then stays as it is.
    return text
  }
}

function readOnlyTable(text: string): HTMLElement {
  const outcome = parseMultiTableDocument(text)
  if (outcome.kind === 'invalid') {
    const message = document.createElement('p')
    message.textContent = 'Unsupported multi-table document.'
    return message
  }
  const { fields, rows } = outcome.document
  const table = document.createElement('table')
  const header = table.createTHead().insertRow()
  for (const field of fields) {
    const cell = document.createElement('th')
    cell.textContent = field.name
    header.append(cell)
  }
  const body = table.createTBody()
  for (const row of rows) {
    const line = body.insertRow()
    // Going by `fields` keeps the values under their headers, and a missing value is read as empty
    // text.
    for (const field of fields) line.insertCell().textContent = cellValueText(row.cells[field.id] ?? '')
  }
  return table
}
