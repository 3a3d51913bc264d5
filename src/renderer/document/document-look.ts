/** How an open document is looked at: its font, and how much of the window its lines take. The file knows nothing of it. */

export type DocumentFont = 'default' | 'mono' | 'serif'

export interface DocumentLook {
  font: DocumentFont
  isWide: boolean
}

export const DOCUMENT_FONTS: readonly { font: DocumentFont; label: string }[] = [
  { font: 'default', label: 'Default' },
  { font: 'serif', label: 'Serif' },
  { font: 'mono', label: 'Mono' },
]

export const DEFAULT_LOOK: DocumentLook = { font: 'default', isWide: false }
