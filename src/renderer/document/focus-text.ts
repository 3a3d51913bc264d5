import type { DocumentEditor } from './document-schema.ts'
import { writeAtEnd } from './write-at-end.ts'

/** Letters belong to the text: where the user was in it, else to its first line. A note without a title is named first. */
export function focusText(editor: DocumentEditor): void {
  const [title, ...body] = editor.document
  const isInTitle = editor.getTextCursorPosition().block.id === title?.id
  if (title?.type === 'heading' && isInTitle) {
    const isNamed = title.content.length > 0
    const line = isNamed
      ? body.find(({ type }) => editor.schema.blockSchema[type].content === 'inline')
      : title
    if (!line) {
      writeAtEnd(editor)
      return
    }
    editor.setTextCursorPosition(line, 'start')
  }
  editor.focus()
}
