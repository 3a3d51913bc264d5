/**
 * Everything that needs the editor kit. It is large, so it is loaded when the first document opens: reach it through
 * `loadDocumentKit`.
 */
export * from './blocks/block-record.ts'
export * from './blocks/document-defaults.ts'
export * from './blocks/document-title.ts'
export * from './document-schema.ts'
export { type MarkdownReaderOptions, markdownToBlocks } from './markdown/markdown-reader.ts'
export { blocksToStoredMarkdown } from './markdown/markdown-writer.ts'
