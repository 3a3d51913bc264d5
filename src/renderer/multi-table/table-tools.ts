/*
 * Carries out the table tools that agents call on one open table session. A call waits its turn in
 * a queue, is checked against the tab it is meant for, and runs on the document as it stands after
 * a refresh. A changed document goes back into the session under the run's edit origin, and the
 * answer then passes through answerWhenSaved. Errors thrown on the way come back as tool failures,
 * not as rejections.
 */
import { errorMessage } from '../../shared/error-message.ts'
import { SerialQueue } from '../../shared/queue.ts'
import { membersOf, trimmedText } from '../../shared/unknown-values.ts'
import { runWithEditOrigin } from '../base/edit-origin.ts'
import { checkFileTitle, readNamesBeside, refusalOf } from '../files/file-title-check.ts'
import { answerWhenSaved } from '../tools/answer-when-saved.ts'
import { type ToolCallOptions, type ToolExecutor, toolFailure } from '../tools/tool-executor.ts'
import type { AgentBridge } from '../workspace/agent-bridge.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'
import type { TableSession } from './table-session.ts'
import { runMultiTableTool } from './tools/run-tool.ts'

const CANCELLED = 'Tool execution was cancelled because this table tab is no longer active.'

/** Lends an open table to agents. Their calls are carried out one after another, whoever makes them. */
export function tableBridge(session: TableSession): AgentBridge {
  // Made once for each bridge and shared by the one executor, so calls of different runs wait for
  // each other too.
  const queue = new SerialQueue()
  const executor: ToolExecutor = (toolName, args, options) =>
    queue
      .run(() => execute(session, toolName, args, options), options.signal)
      .catch(error => toolFailure(options.signal.aborted ? CANCELLED : errorMessage(error, CANCELLED)))
  return { createRunToolExecutor: () => executor, host: 'resource-tab', surface: 'multitable' }
}

async function execute(
  session: TableSession,
  toolName: string,
  args: unknown,
  { assertAccess, runId, signal }: ToolCallOptions,
) {
  if (!toolName.startsWith('multitable_')) {
    return toolFailure(`The current multi-dimensional table tab does not accept this tool: ${toolName}`)
  }
  const { filePath, id } = session.resource.tab
  const { blockId, shapeId, title } = membersOf(args)
  if (typeof blockId === 'string') {
    return toolFailure('The current standalone table does not accept a document blockId.')
  }
  // A call that names no shapeId is taken to mean this table.
  if (typeof shapeId === 'string' && shapeId !== id) {
    return toolFailure(`The current table tab does not match resource ${shapeId}.`)
  }
  const rootPath = getWorkspace()?.rootPath
  // Without a file path or a workspace root the title goes unchecked.
  if (toolName === 'multitable_update_title' && filePath && rootPath) {
    await readNamesBeside(filePath, rootPath)
    const refusal = refusalOf(checkFileTitle(filePath, trimmedText(title)))
    if (refusal) return toolFailure(`The table keeps the name of its file: ${refusal}`)
  }
  // A table that isn't looked at doesn't follow what others write.
  await session.resource.refresh()
  // Access, signal and document are looked at after the awaits, as they may have changed
  // meanwhile.
  assertAccess?.()
  const document = session.document.get()
  if (signal.aborted || !document || session.resource.state.get().status !== 'ready') {
    return toolFailure(CANCELLED)
  }
  session.noteTextRead(runId)
  const beforeRun = session.beforeRun(runId)
  const { document: changed, result } = runMultiTableTool(document, toolName, args, id, id, runId, beforeRun)
  // Identity decides: when the tool returns the same object, nothing is written or saved.
  if (changed === document) return result
  runWithEditOrigin(runId, () => session.setDocument(() => changed))
  if (changed.title !== document.title) {
    session.announceTitle(changed.title)
    session.commitTitle(changed.title)
  }
  return answerWhenSaved(session.resource, result)
}
