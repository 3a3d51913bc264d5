import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { keptValue } from '../base/kept-value.ts'
import { useStoreValue, ValueStore } from '../controls/value-store.ts'
import { titleDraftKey, titleTargetOf } from '../workspace/title-drafts.ts'

/** How a document is looked at: its font, and how much of the window its lines take. The file knows nothing of it. */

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

const DEFAULT_LOOK: DocumentLook = { font: 'default', isWide: false }

type Looks = Readonly<Record<string, DocumentLook>>

const keptLooks = keptValue<Looks>(
  'document-looks',
  stored => (typeof stored === 'object' && stored !== null ? (stored as Looks) : undefined),
  {},
)
const looks = new ValueStore(keptLooks.read())

const keyOf = (tab: WorkspaceTab) => titleDraftKey(titleTargetOf(tab))

export function useDocumentLook(tab: WorkspaceTab): DocumentLook {
  const key = keyOf(tab)
  return useStoreValue(looks, stored => stored[key] ?? DEFAULT_LOOK)
}

export function setDocumentLook(tab: WorkspaceTab, look: DocumentLook): void {
  const { [keyOf(tab)]: _, ...others } = looks.get()
  const isDefault = look.font === 'default' && !look.isWide
  looks.set(isDefault ? others : { ...others, [keyOf(tab)]: look })
  keptLooks.write(looks.get())
}

/** A renamed file goes on looking as it did. */
export function moveDocumentLook(oldPath: string, newPath: string): void {
  const { [`file:${oldPath}`]: look, ...others } = looks.get()
  if (!look) return
  looks.set({ ...others, [`file:${newPath}`]: look })
  keptLooks.write(looks.get())
}
