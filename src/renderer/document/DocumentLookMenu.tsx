import {
  DropdownMenuCheckboxItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from '../controls/dropdown-menu.tsx'
import { DOCUMENT_FONTS, type DocumentFont, type DocumentLook } from './document-look.ts'

export interface DocumentLookMenuProps {
  look: DocumentLook
  onChange: (look: DocumentLook) => void
}

/** The document's own part of the menu in its title bar. */
export function DocumentLookMenu({ look, onChange }: DocumentLookMenuProps) {
  return (
    <>
      <DropdownMenuLabel>Font</DropdownMenuLabel>
      <DropdownMenuRadioGroup
        value={look.font}
        onValueChange={font => onChange({ ...look, font: font as DocumentFont })}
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
        onCheckedChange={isWide => onChange({ ...look, isWide })}
      >
        Full width
      </DropdownMenuCheckboxItem>
      <DropdownMenuSeparator />
    </>
  )
}
