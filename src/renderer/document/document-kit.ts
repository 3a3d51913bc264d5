/**
 * Everything that needs the editor kit. It is large, so it is loaded when the first document opens: reach it through
 * `loadDocumentKit`.
 */
export * from './block-record.ts'
export * from './document-defaults.ts'
export * from './document-schema.ts'
export * from './document-title.ts'
export { type MarkdownReaderOptions, markdownToBlocks } from './markdown/markdown-reader.ts'
export { blocksToStoredMarkdown } from './markdown/markdown-writer.ts'
