import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import { type AgentBlock, isSupportedMediaUrl } from '../../../shared/document/index.ts'
import {
  type MultiTableDocument,
  parseMultiTableDocument,
  serializeLinkItems,
  serializeMultiTableDocument,
} from '../../../shared/multi-table/index.ts'
import { isRecord, trimmedText } from '../../../shared/unknown-values.ts'
import { agentReadsOf, runMultiTableTool } from '../../multi-table/index.ts'

/** Tables inside a document, as agents change them. Their text is a prop of their block. */

type Members = Record<string, unknown>

interface TableBlock {
  block: AgentBlock
  /** Nothing when its text is no table. */
  table: MultiTableDocument | undefined
}

export function findTable(blocks: readonly AgentBlock[], id: string): TableBlock | undefined {
  const block = blocks.find(block => block.id === id)
  const text = block?.type === 'multiTable' ? block.props?.document : undefined
  if (!block || typeof text !== 'string') return undefined
  const outcome = parseMultiTableDocument(text)
  return { block, table: outcome.kind === 'invalid' ? undefined : outcome.document }
}

function withTable(blocks: readonly AgentBlock[], old: AgentBlock, table: MultiTableDocument): AgentBlock[] {
  const changed = { ...old, props: { ...old.props, document: serializeMultiTableDocument(table) } }
  return blocks.map(block => (block === old ? changed : block))
}

/** Answers the changed blocks, or why the file can't stand in that cell. It takes the place of the cell's files. */
export function setEmbeddedTableFile(blocks: readonly AgentBlock[], args: Members): AgentBlock[] | string {
  const { attachment } = args
  const [blockId, rowId, columnName] = [args.blockId, args.rowId, args.columnName].map(trimmedText)
  const url = isRecord(attachment) ? trimmedText(attachment.url) : ''
  if (!isRecord(attachment) || !url || !blockId || !rowId || !columnName) {
    return 'The embedded table file target or artifact is invalid.'
  }
  if (!isSupportedMediaUrl(url)) return 'The embedded table file artifact URL is unsupported.'
  const found = findTable(blocks, blockId)
  if (!found) return 'The embedded multi-dimensional table was not found.'
  const { block, table } = found
  if (!table) return 'The embedded multi-dimensional table is invalid.'
  const field = table.fields.find(({ name }) => name === columnName)
  if (field?.type !== 'files') return 'The requested embedded table column is not a file column.'
  if (!table.rows.some(({ id }) => id === rowId)) return 'The requested embedded table row was not found.'
  const item = {
    id: trimmedText(attachment.id) || `asset-${url}`,
    name: trimmedText(attachment.name) || 'Attachment',
    type: 'file' as const,
    url,
  }
  const cell = serializeLinkItems([item])
  const rows = table.rows.map(row =>
    row.id === rowId ? { ...row, cells: { ...row.cells, [field.id]: cell } } : row,
  )
  return withTable(blocks, block, { ...table, rows })
}

/** Who reads a document has read the tables in it, but for damaged ones. */
export function noteReadTables(blocks: readonly AgentBlock[], runId: string | undefined): void {
  for (const { id, type } of blocks) {
    const table = type === 'multiTable' && id !== undefined ? findTable(blocks, id)?.table : undefined
    if (table) agentReadsOf(id!).noteRead(runId, table)
  }
}

export interface EmbeddedTableOutcome {
  blocks: readonly AgentBlock[]
  changed: boolean
  result: ToolResult
}

/** Carries out a `multitable_` tool on the table that stands in a block. `before` are the blocks as the run has found them. */
export function applyEmbeddedTableTool(
  blocks: readonly AgentBlock[],
  toolName: string,
  args: Members,
  documentId: string,
  runId?: string,
  before: readonly AgentBlock[] = [],
): EmbeddedTableOutcome {
  const refuse = (message: string): EmbeddedTableOutcome => ({
    blocks,
    changed: false,
    result: { message, success: false },
  })
  const blockId = trimmedText(args.blockId)
  if (!blockId) {
    return refuse(
      'A document-embedded multi-dimensional table requires its blockId. Read the document blocks first.',
    )
  }
  const found = findTable(blocks, blockId)
  if (!found) return refuse('The requested embedded multi-dimensional table was not found.')
  const { block, table } = found
  if (!table) return refuse('The embedded multi-dimensional table is invalid and was left unchanged.')
  const beforeRun = findTable(before, blockId)?.table
  const { document, result } = runMultiTableTool(table, toolName, args, documentId, blockId, runId, beforeRun)
  const changed = result.success && document !== table
  return { blocks: changed ? withTable(blocks, block, document) : blocks, changed, result }
}
