import { getToolDefinition } from '../../../shared/agent-tools/index.ts'
import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import { errorMessage } from '../../../shared/error-message.ts'
import { SerialQueue } from '../../../shared/queue.ts'
import { isRecord } from '../../../shared/unknown-values.ts'
import {
  type ToolCallOptions,
  type ToolExecutor,
  toolFailure,
  toolSuccess,
} from '../../tools/tool-executor.ts'
import type { AgentBridge } from '../../workspace/agent-bridge.ts'
import { storeOpenCells } from '../blocks/open-cells.ts'
import type { DocumentSession } from '../document-session.ts'
import {
  appendMarkdown,
  blocksOf,
  CANCELLED,
  changeBlocks,
  changeTable,
  type DocumentToolCall,
  updateDocument,
} from './document-changes.ts'
import { noteReadTables } from './embedded-table.ts'
import { listBlocks } from './listed-blocks.ts'
import { TypedBlocks } from './typed-blocks.ts'

const RUN_HAS_FAILED =
  'A preceding document operation failed. No further document writes were applied in this Run; read the document and report the failure.'

/** Lends an open document to agents. Their calls are carried out one after another, whoever makes them. */
export function documentBridge(session: DocumentSession): AgentBridge {
  const queue = new SerialQueue()
  const typed = new TypedBlocks(session.editor)
  return {
    createRunToolExecutor() {
      const createdAt = performance.now()
      // What an agent does next may build on what it believes to be there.
      let hasFailed = false
      const run = async (toolName: string, args: unknown, options: ToolCallOptions) => {
        options.assertAccess?.()
        const isReading = getToolDefinition(toolName)?.annotations.readOnlyHint
        if (hasFailed && !isReading) return toolFailure(RUN_HAS_FAILED)
        const { runId, runStartedAt = createdAt } = options
        const { agentReads } = session.resource
        const result = await runDocumentTabTool(toolName, args, {
          knownSince: () => Math.max(runStartedAt, agentReads.lastOf(runId).time),
          options,
          session,
          typed,
        })
        if (READING_TOOLS.has(toolName) && result.success) {
          agentReads.noteRead(runId, session.toMarkdown())
          noteReadTables(blocksOf(session.editor), runId)
        }
        hasFailed ||= !result.success
        return result
      }
      return (toolName, args, options) =>
        queue
          .run(() => run(toolName, args, options), options.signal)
          .catch(error => toolFailure(options.signal.aborted ? CANCELLED : errorMessage(error, CANCELLED)))
    },
    host: 'resource-tab',
    surface: 'blocknote',
  }
}

/** After these an agent knows every block. */
const READING_TOOLS = new Set(['blocknote_get_document', 'blocknote_list_blocks'])

const TOOLS: Readonly<Record<string, (call: DocumentToolCall) => ReturnType<ToolExecutor>>> = {
  blocknote_append_markdown: appendMarkdown,
  blocknote_delete_blocks: changeBlocks,
  blocknote_get_document({ session }) {
    const { id } = session.resource.tab
    const data = { id, markdown: session.toMarkdown(), title: session.shownTitle }
    return toolSuccess(data, 'Current document read.')
  },
  blocknote_insert_asset: changeBlocks,
  blocknote_insert_block: changeBlocks,
  blocknote_list_blocks: ({ session }) => listBlocks(blocksOf(session.editor)),
  blocknote_move_blocks: changeBlocks,
  blocknote_set_table_file: changeBlocks,
  blocknote_update_block: changeBlocks,
  blocknote_update_document: updateDocument,
}

async function runDocumentTabTool(
  toolName: string,
  givenArgs: unknown,
  call: Omit<DocumentToolCall, 'args' | 'toolName'>,
): Promise<ToolResult> {
  const { options, session } = call
  const { editor, resource } = session
  const args = isRecord(givenArgs) ? givenArgs : {}
  const { shapeId } = args
  const isForTable = toolName.startsWith('multitable_')
  if (!isForTable && !toolName.startsWith('blocknote_')) {
    return toolFailure(`The current document tab does not accept tools: ${toolName}`)
  }
  if (typeof shapeId === 'string' && shapeId !== resource.tab.id) {
    return toolFailure(`The current document tab does not match resource ${shapeId}.`)
  }
  const tool = isForTable ? changeTable : Object.hasOwn(TOOLS, toolName) ? TOOLS[toolName] : undefined
  if (!tool) return toolFailure(`The current document does not implement this tool: ${toolName}`)
  // A document that isn't looked at doesn't follow what others write.
  await resource.refresh()
  options.assertAccess?.()
  if (options.signal.aborted || !session.isOpen) return toolFailure(CANCELLED)
  storeOpenCells(editor)
  return tool({ ...call, args, toolName })
}
