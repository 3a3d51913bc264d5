import type { ComponentProps } from 'react'
import { DropdownMenuContent } from '../../controls/dropdown-menu.tsx'
import { PortalContainerProvider } from '../../controls/portal-container.tsx'
import { focusText } from '../focus-text.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/** A menu over the text. When it closes, the keyboard is back there. */
export function EditorMenuContent({ children, ...props }: ComponentProps<typeof DropdownMenuContent>) {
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
    >
      {/* Outside the editor's own part of the page its colours aren't known. */}
      <PortalContainerProvider container={editor.portalElement ?? null}>{children}</PortalContainerProvider>
    </DropdownMenuContent>
  )
}
