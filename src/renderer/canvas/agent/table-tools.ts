import type { TLShape } from 'tldraw'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import {
  type MultiTableDocument,
  readMultiTableDocument,
  storableMultiTableDocument,
} from '../../../shared/multi-table/index.ts'
import {
  agentReadsOf,
  buildMultiTableFromToolInput,
  runMultiTableTool,
  toCreatedTableToolView,
} from '../../multi-table/index.ts'
import { toolSuccess } from '../../tools/tool-executor.ts'
import { insertCanvasShape } from '../insert-shape.ts'
import type { CanvasToolContext } from './canvas-agent.ts'
import { assertUnlocked, isReadingTool, targetShape } from './canvas-elements.ts'

/** A table as a shape holds it: plain JSON, as it would stand in a file of its own. */
const storedTable = (document: MultiTableDocument) =>
  JSON.parse(JSON.stringify(storableMultiTableDocument(document)))

export async function runTableTool(context: CanvasToolContext, toolName: string, args: PlainRecord) {
  const { edit, editor, runId } = context
  if (toolName === 'multitable_create') {
    const document = buildMultiTableFromToolInput(args)
    const id = await edit(() => {
      const id = insertCanvasShape(editor, 'multi-table', { document: storedTable(document) })
      if (!editor.getShape(id)) throw new Error('Created multi-dimensional table was not found.')
      return id
    })
    agentReadsOf(id).noteRead(runId, document)
    return toolSuccess(toCreatedTableToolView(document, id), 'Multi-dimensional table created.')
  }
  const run = () => {
    const shape = targetShape(context, args, 'multi-table', 'multi-dimensional table')
    const read = readMultiTableDocument(shape.props.document)
    if (read.kind === 'invalid') throw new Error(read.error)
    if (!isReadingTool(toolName)) assertUnlocked(editor, [shape.id])
    const before = tableIn(context.shapeBeforeRun(shape.id))
    const outcome = runMultiTableTool(read.document, toolName, args, shape.id, shape.id, runId, before)
    if (outcome.document !== read.document) {
      const props = { document: storedTable(outcome.document) }
      editor.updateShape({ id: shape.id, props, type: shape.type })
    }
    return outcome.result
  }
  return isReadingTool(toolName) ? run() : edit(run)
}

function tableIn(shape: TLShape | undefined): MultiTableDocument | undefined {
  const read = shape?.type === 'multi-table' ? readMultiTableDocument(shape.props.document) : undefined
  return read && read.kind !== 'invalid' ? read.document : undefined
}
