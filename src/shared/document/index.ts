export * from './agent-blocks.ts'
export type { BlockType } from './block-types.ts'
export {
  type FrontMatterParts,
  joinFrontMatter,
  splitDocumentHead,
  splitFrontMatter,
} from './front-matter.ts'
export { markdownDigest } from './markdown-digest.ts'
export { ASSET_URL_PREFIX, isRelativeMediaPath, isSupportedMediaUrl } from './media-address.ts'
export {
  ensureMarkdownTitle,
  escapeMarkdownTitle,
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
  type DocumentColorState,
  type DocumentTableWidthState,
  isColumnWidth,
  type StoredDocumentParts,
  splitTrailers,
  storedDocumentBody,
} from './trailers.ts'
