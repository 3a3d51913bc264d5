import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import type { CanvasShape } from '../../../shared/canvas/shape-props.ts'
import type { PlainRecord } from '../../../shared/canvas/snapshot.ts'
import {
  type AgentBlock,
  deepCopyForAgent,
  inlineContentText,
  isPlaceholderDocumentTitle,
  listNewBlockIds,
  newAgentBlockId,
  withAssetAttachment,
} from '../../../shared/document/index.ts'
import { trimmedText } from '../../../shared/unknown-values.ts'
import { loadBlockTools, loadDocumentKit } from '../../document/index.ts'
import { toolFailure, toolSuccess } from '../../tools/tool-executor.ts'
import { insertCanvasShape } from '../insert-shape.ts'
import type { CanvasToolContext } from './canvas-agent.ts'
import { assertUnlocked, isReadingTool, targetShape } from './canvas-elements.ts'
import { resolveGeneratedArtifact } from './generated-images.ts'

type Kit = Awaited<ReturnType<typeof loadDocumentKit>> & Awaited<ReturnType<typeof loadBlockTools>>
type DocumentShape = CanvasShape<'blocknote'>
type Blocks = readonly AgentBlock[]

interface DocumentCall {
  args: PlainRecord
  context: CanvasToolContext
  kit: Kit
  toolName: string
}

const LABEL = 'BlockNote document'

/** Carries out a tool on a document that lies on the canvas, or on a table that stands in one. */
export async function runDocumentTool(
  context: CanvasToolContext,
  toolName: string,
  args: PlainRecord,
): Promise<ToolResult> {
  // Before anything is read: from then on nothing may wait, or what the user types meanwhile would be lost.
  const [documents, tools] = await Promise.all([loadDocumentKit(), loadBlockTools()])
  const call = { args, context, kit: { ...documents, ...tools }, toolName }
  if (toolName.startsWith('multitable_')) return changeTable(call)
  if (isReadingTool(toolName)) call.kit.noteReadTables(targetDocument(call).blocks, context.runId)
  return Object.hasOwn(TOOLS, toolName) ? TOOLS[toolName]!(call) : context.edit(() => changeBlocks(call))
}

const TOOLS: Readonly<Record<string, (call: DocumentCall) => ToolResult | Promise<ToolResult>>> = {
  blocknote_append_markdown: call => call.context.edit(() => appendMarkdown(call)),

  blocknote_create_document: createDocument,

  blocknote_get_document(call) {
    const { blocks, shape } = targetDocument(call)
    call.context.noteRead(shape)
    const markdown = shape.props.markdown ?? markdownOf(call.kit, blocks)
    return toolSuccess({ id: shape.id, markdown, title: titleOf(blocks) }, 'BlockNote document read.')
  },

  blocknote_list_blocks(call) {
    const { blocks, shape } = targetDocument(call)
    call.context.noteRead(shape)
    return call.kit.listBlocks(blocks)
  },

  blocknote_update_document: call => call.context.edit(() => updateDocument(call)),
}

const titleOf = ([title]: Blocks) => inlineContentText(title?.content).trim()

const readMarkdown = ({ documentSchema: schema, markdownToBlocks }: Kit, markdown: unknown) =>
  (trimmedText(markdown) ? markdownToBlocks({ schema }, markdown as string) : []) as unknown as AgentBlock[]

const markdownOf = ({ blocksToStoredMarkdown, documentSchema: schema }: Kit, document: Blocks) =>
  blocksToStoredMarkdown({ document, schema })

/** Agents name blocks by their IDs. */
const withIds = (blocks: Blocks): AgentBlock[] =>
  blocks.map(block => ({
    ...block,
    ...(block.children && { children: withIds(block.children) }),
    id: block.id || newAgentBlockId(),
  }))

const hasIds = (blocks: Blocks): boolean =>
  blocks.every(({ children = [], id }) => Boolean(id) && hasIds(children))

/** What a shape holds of a document. Fails for tables that would be shown as none. */
function propsOf(kit: Kit, blocks: Blocks) {
  const issue = kit.validateEmbeddedTables(blocks)
  if (issue) throw new Error(issue)
  return { document: deepCopyForAgent(blocks) as never, markdown: markdownOf(kit, blocks) }
}

const hasBlocks = ({ document }: DocumentShape['props']) => Array.isArray(document) && document.length > 0

function blocksOf(kit: Kit, { props }: DocumentShape): AgentBlock[] {
  const stored = hasBlocks(props) ? props.document : readMarkdown(kit, props.markdown)
  const maker = kit.createBlockMaker({ schema: kit.documentSchema })
  return kit.normalizeDocumentShapeBlocks(stored, maker) as AgentBlock[]
}

function targetDocument({ args, context, kit }: DocumentCall, label = LABEL) {
  const { editor } = context
  const shape = targetShape(context, args, 'blocknote', label) as DocumentShape
  const { markdown } = shape.props
  const blocks = blocksOf(kit, shape)
  if (hasBlocks(shape.props) && hasIds(blocks) && markdown !== undefined) return { blocks, shape }
  const named = withIds(blocks)
  const props = { document: named as never, markdown: markdown ?? markdownOf(kit, named) }
  // The next call has to find them again. For the user it is no change.
  editor.store.mergeRemoteChanges(() => update(editor, shape, props))
  return { blocks: named, shape: editor.getShape<DocumentShape>(shape.id)! }
}

function update(
  editor: CanvasToolContext['editor'],
  { id }: DocumentShape,
  props: Partial<DocumentShape['props']>,
): void {
  editor.updateShape<DocumentShape>({ id, props, type: 'blocknote' })
}

/** Puts the blocks into the shape and says which of them concerned the agent. */
function store(
  call: DocumentCall,
  shape: DocumentShape,
  given: Blocks,
  message: string,
  receiptOf: (blocks: Blocks) => object,
  options?: { isAnew: boolean },
): ToolResult {
  const { context, kit } = call
  const written = withIds(given)
  const props = propsOf(kit, written)
  assertUnlocked(context.editor, [shape.id])
  const { markdown } = context.write(shape, props, options).props
  const blocks = markdown === props.markdown ? written : targetDocument(call).blocks
  return toolSuccess({ id: shape.id, title: titleOf(blocks), ...receiptOf(blocks) }, message)
}

const idsOf = (blocks: Blocks) => blocks.map(({ id }) => id)

async function createDocument({ args, context: { edit, editor }, kit }: DocumentCall): Promise<ToolResult> {
  const read = readMarkdown(kit, args.markdown)
  const title = trimmedText(args.title)
  const titled = title
    ? kit.setDocumentTitle(read.length > 0 ? read : [{ content: [], type: 'paragraph' }], title)
    : read.length > 0
      ? kit.ensureDocumentTitleHeading(read)
      : (kit.createTitledDocumentBlocks() as AgentBlock[])
  const blocks = withIds(titled)
  const props = propsOf(kit, blocks)
  const id = await edit(() => {
    const id = insertCanvasShape(editor, 'blocknote', props)
    if (!editor.getShape(id)) throw new Error('BlockNote document not found after creation.')
    return id
  })
  return toolSuccess(
    { createdBlockIds: idsOf(blocks), id, title: titleOf(blocks) },
    'BlockNote document created.',
  )
}

/** Puts a new text in place of the whole document, gives it another title, or both. */
function updateDocument(call: DocumentCall): ToolResult {
  const { args, kit } = call
  const { blocks: existing, shape } = targetDocument(call)
  const isAnew = typeof args.markdown === 'string'
  const blocks = isAnew ? readMarkdown(kit, args.markdown) : existing
  const title = trimmedText(args.title)
  const titled = title ? kit.setDocumentTitle(blocks, title) : kit.ensureDocumentTitleHeading(blocks)
  const receiptOf = (stored: Blocks) => ({
    blockIds: idsOf(stored),
    createdBlockIds: listNewBlockIds(idsOf(existing), stored),
  })
  return store(call, shape, titled, 'BlockNote document updated.', receiptOf, { isAnew })
}

/** Adds a text at the end. A document without a name takes the one that the text brings along. */
function appendMarkdown(call: DocumentCall): ToolResult {
  const { args, kit } = call
  const { blocks: existing, shape } = targetDocument(call)
  const added = readMarkdown(kit, args.markdown)
  const { dropsLeadingHeading, title } = kit.resolveAppendTitle({
    appendedBlocks: added,
    requestedTitle: trimmedText(args.title) || undefined,
    titleAdoptable: isPlaceholderDocumentTitle(titleOf(existing)),
  })
  // The empty line at the end goes on waiting there for what the user writes.
  const last = existing.at(-1)!
  const isOpen = last.type === 'paragraph' && !inlineContentText(last.content) && !last.children?.length
  const end = existing.length - (isOpen ? 1 : 0)
  const whole = existing.toSpliced(end, 0, ...added.slice(dropsLeadingHeading ? 1 : 0))
  const titled = title === undefined ? whole : kit.setDocumentTitle(whole, title)
  return store(call, shape, titled, 'Markdown appended.', stored => ({
    createdBlockIds: listNewBlockIds(idsOf(existing), stored),
  }))
}

const ARTIFACT_TOOLS = ['blocknote_insert_asset', 'blocknote_set_table_file']
/** They take words away, and may name blocks by their places. */
const PLACE_TOOLS = ['blocknote_delete_blocks', 'blocknote_update_block']

/** Carries out the tools that change single blocks. */
function changeBlocks(call: DocumentCall): ToolResult {
  const { context, kit, toolName } = call
  const { blocks, shape } = targetDocument(call)
  const args = ARTIFACT_TOOLS.includes(toolName) ? withArtifact(context, call.args) : call.args
  // Another block may stand in that place by now than the one that the agent means.
  const isAnew = PLACE_TOOLS.includes(toolName) && !args.blockId && (args.index ?? args.indices) !== undefined
  const known = isAnew ? blocksOf(kit, context.asKnown(shape)) : blocks
  const { blocks: changed, message, success, ...receipt } = kit.applyBlockInsertTool(known, toolName, args)
  return success ? store(call, shape, changed, message, () => receipt, { isAnew }) : toolFailure(message)
}

function withArtifact({ conversationArtifacts, editor }: CanvasToolContext, args: PlainRecord): PlainRecord {
  const reference = trimmedText(args.artifactRef)
  // The newest picture on the canvas may be another conversation's.
  const isKnown = reference !== 'latest' || conversationArtifacts.length > 0
  const artifact = isKnown ? resolveGeneratedArtifact(editor, reference, conversationArtifacts) : undefined
  if (!artifact) {
    throw new Error(
      'No document image asset found. Use latest, an Artifact ID, or an asset reference already accepted by this conversation.',
    )
  }
  if (artifact.kind !== 'image')
    throw new Error('Only generated image assets can be inserted into a document.')
  return withAssetAttachment(args, artifact)
}

function changeTable(call: DocumentCall): ToolResult | Promise<ToolResult> {
  const { args, context, kit, toolName } = call
  const run = () => {
    const { blocks, shape } = targetDocument(call, 'document containing the multi-dimensional table')
    const found = context.shapeBeforeRun(shape.id)
    const before = found?.type === 'blocknote' ? blocksOf(kit, found) : undefined
    const outcome = kit.applyEmbeddedTableTool(blocks, toolName, args, shape.id, context.runId, before)
    // Which of its records may go the table has told.
    if (outcome.changed) {
      assertUnlocked(context.editor, [shape.id])
      update(context.editor, shape, propsOf(kit, outcome.blocks))
    }
    return outcome.result
  }
  return isReadingTool(toolName) ? run() : context.edit(run)
}
