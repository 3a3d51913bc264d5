import { Extension } from '@tiptap/core'
import { Plugin } from 'prosemirror-state'

/** Texts on a canvas have no tables, and the words of all cells would run together: each row becomes a line. */
export function tablesAsLines(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const table of body.querySelectorAll('table')) {
    const lines = [...table.rows].map(({ cells }) => {
      const line = document.createElement('div')
      for (const cell of cells) line.append(...cell.childNodes, ' ')
      return line
    })
    table.replaceWith(...(table.caption?.childNodes ?? []), ...lines)
  }
  return body.innerHTML
}

/** The same for what is pasted into a text that is being written. */
export const PastedTables = Extension.create({
  name: 'pastedTables',

  addProseMirrorPlugins: () => [new Plugin({ props: { transformPastedHTML: tablesAsLines } })],
})
