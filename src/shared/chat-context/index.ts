/** What a chat hands to its agent along with the words. */
export * from './browser-selection.ts'
export * from './context-block.ts'
export * from './context-item.ts'
export * from './file-context.ts'
export * from './multi-table-selection.ts'
export * from './scoped-context-items.ts'
