import type { OfficeDocumentKind } from '../../../shared/file-types.ts'

const KITS = {
  docs: () => import('./read-document.ts'),
  sheets: () => import('./workbook-reader.ts'),
  slides: () => import('./read-slides.ts'),
}

/** What reads files of a kind. It is loaded with the first of them. */
export const loadOfficeKit = (kind: OfficeDocumentKind) => KITS[kind]()
