import type { ComponentProps } from 'react'
import { DropdownMenuContent } from '../../controls/dropdown-menu.tsx'
import { focusText } from '../focus-text.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/** A menu over the text. When it closes, the keyboard is back there. */
export function EditorMenuContent(props: ComponentProps<typeof DropdownMenuContent>) {
  const editor = useDocumentEditor()
  return (
    <DropdownMenuContent
      align="start"
      container={editor.portalElement}
      onCloseAutoFocus={event => {
        event.preventDefault()
        focusText(editor)
      }}
      {...props}
    />
  )
}
