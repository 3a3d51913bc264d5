/** What agents do with a document's blocks, without an editor: for documents on a canvas, too. */
export { validateEmbeddedTables } from './agent-block.ts'
export { applyBlockInsertTool, type BlockToolOutcome } from './block-tools.ts'
export { applyEmbeddedTableTool, type EmbeddedTableOutcome, noteReadTables } from './embedded-table.ts'
export { listBlocks } from './listed-blocks.ts'
