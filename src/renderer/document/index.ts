/** What other surfaces use of documents. Nothing here loads the editor kit before it is needed. */

export const loadDocumentSurface = () =>
  import('./DocumentSurface.tsx').then(({ DocumentSurface }) => DocumentSurface)

/** The schema, the Markdown reader and writer, and the rules on blocks. */
export const loadDocumentKit = () => import('./document-kit.ts')

/** An editor and its view, for documents on a canvas. */
export const loadLiveDocument = () => import('./live-document.ts')

/** Agents' tools on a document's blocks, wherever those are kept. */
export const loadBlockTools = () => import('./agent/index.ts')

export * from './blocks/link-preview.ts'
export { hasSameLines, keepMine, mergeTexts } from './markdown/merge-texts.ts'
