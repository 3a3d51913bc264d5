export { type FrontMatterParts, joinFrontMatter, splitFrontMatter } from './front-matter.ts'
export { markdownDigest } from './markdown-digest.ts'
export {
  ensureMarkdownTitle,
  escapeMarkdownTitle,
  isPlaceholderDocumentTitle,
  markdownForTitle,
  retitleMarkdownIfTitled,
  setMarkdownTitle,
} from './title.ts'
export {
  appendTrailers,
  type ColumnWidth,
  type DocumentColorState,
  type DocumentTableWidthState,
  isColumnWidth,
  type StoredDocumentParts,
  splitTrailers,
  storedDocumentBody,
} from './trailers.ts'
