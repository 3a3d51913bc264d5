export * from './agent-blocks.ts'
export type { BlockType } from './block-types.ts'
export {
  joinFrontMatter,
  splitDocumentHead,
  splitFrontMatter,
} from './front-matter.ts'
export type { MarkStyle } from './mark-styles.ts'
export { markdownDigest } from './markdown-digest.ts'
export { ASSET_URL_PREFIX, isRelativeMediaPath, isSupportedMediaUrl } from './media-address.ts'
export {
  ensureMarkdownTitle,
  hasOnlyTitle,
  isPlaceholderDocumentTitle,
  isTitledAsFile,
  isUntouchedDocument,
  markdownForTitle,
  retitleMarkdownIfTitled,
  setMarkdownTitle,
} from './title.ts'
export {
  appendTrailers,
  type ColumnWidth,
  isColumnWidth,
  type StoredDocumentParts,
  splitTrailers,
  storedDocumentBody,
} from './trailers.ts'
