import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import {
  DropdownMenuCheckboxItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from '../controls/dropdown-menu.tsx'
import { DOCUMENT_FONTS, type DocumentFont, setDocumentLook, useDocumentLook } from './document-look.ts'

/** The document's own part of the menu in its title bar. */
export function DocumentLookMenu({ tab }: { tab: WorkspaceTab }) {
  const look = useDocumentLook(tab)
  return (
    <>
      <DropdownMenuLabel>Font</DropdownMenuLabel>
      <DropdownMenuRadioGroup
        value={look.font}
        onValueChange={font => setDocumentLook(tab, { ...look, font: font as DocumentFont })}
      >
        {DOCUMENT_FONTS.map(({ font, label }) => (
          <DropdownMenuRadioItem key={font} className={`document-font-${font}`} value={font}>
            {label}
          </DropdownMenuRadioItem>
        ))}
      </DropdownMenuRadioGroup>
      <DropdownMenuSeparator />
      <DropdownMenuCheckboxItem
        checked={look.isWide}
        onCheckedChange={isWide => setDocumentLook(tab, { ...look, isWide })}
      >
        Full width
      </DropdownMenuCheckboxItem>
      <DropdownMenuSeparator />
    </>
  )
}
