/** What other surfaces use of tables. Nothing here loads the editor before it is needed. */

export const loadMultiTableSurface = () =>
  import('./MultiTableSurface.tsx').then(({ MultiTableSurface }) => MultiTableSurface)

/** The editor for tables inside documents and on the canvas. Its host keeps the table. */
export const loadMultiTableEditor = () =>
  import('./MultiTableEditor.tsx').then(({ MultiTableEditor }) => MultiTableEditor)

export type { OpenCell } from './editor-types.ts'
export type { MultiTableEditorProps } from './MultiTableEditor.tsx'
export { mergeTables } from './merge-tables.ts'
export { buildPrintTable } from './print-table.ts'
export { historyShortcut } from './table-history.ts'
export { EmbeddedTableWriter } from './table-text.ts'
export { buildMultiTableFromToolInput } from './tools/build-table.ts'
export { agentReadsOf } from './tools/known-table.ts'
export { runMultiTableTool } from './tools/run-tool.ts'
export { toCreatedTableToolView } from './tools/tool-view.ts'
export { useTableSelectionInChat } from './use-chat-selection.ts'
