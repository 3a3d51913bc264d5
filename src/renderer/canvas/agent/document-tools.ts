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
import { hasSameLines, keepMine, loadBlockTools, loadDocumentKit, mergeTexts } from '../../document/index.ts'
import { toolFailure, toolSuccess } from '../../tools/tool-executor.ts'
import { insertCanvasShape } from '../insert-shape.ts'
import type { CanvasToolContext } from './canvas-agent.ts'
import { assertUnlocked, isReadingTool, targetShape } from './canvas-elements.ts'
import { resolveGeneratedArtifact } from './generated-images.ts'
import { tellKeptWords } from './known-shapes.ts'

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

  blocknote_update_document(call) {
    call.context.knownProps(targetDocument(call).shape)
    return call.context.edit(() => updateDocument(call))
  },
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

function targetDocument({ args, context, kit }: DocumentCall, label = LABEL) {
  const { editor } = context
  const shape = targetShape(context, args, 'blocknote', label) as DocumentShape
  const { document, markdown } = shape.props
  const stored = Array.isArray(document) && document.length > 0 ? document : readMarkdown(kit, markdown)
  const maker = kit.createBlockMaker({ schema: kit.documentSchema })
  const blocks = kit.normalizeDocumentShapeBlocks(stored, maker) as AgentBlock[]
  if (hasIds(blocks)) return { blocks, shape }
  const named = withIds(blocks)
  // The next call has to find them again. For the user it is no change.
  editor.store.mergeRemoteChanges(() => update(editor, shape, { document: named as never }))
  return { blocks: named, shape }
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
  { context: { editor }, kit }: DocumentCall,
  shape: DocumentShape,
  given: Blocks,
  message: string,
  receiptOf: (blocks: Blocks) => object,
): ToolResult {
  const blocks = withIds(given)
  const props = propsOf(kit, blocks)
  assertUnlocked(editor, [shape.id])
  update(editor, shape, props)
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
  const { args, context, kit } = call
  const { blocks: existing, shape } = targetDocument(call)
  const textOf = ({ document, markdown }: DocumentShape['props']) =>
    markdown ?? markdownOf(kit, document as Blocks)
  // A whole text is a change of the one that the agent has read: what the user has written since stays.
  const theirs = typeof args.markdown === 'string' ? `${args.markdown.trimEnd()}\n` : undefined
  const [known, ...older] = context.knownProps(shape).map(textOf)
  const text = theirs && mergeTexts(known, textOf(shape.props), theirs, keepMine, older)
  const blocks = text === undefined ? existing : readMarkdown(kit, text)
  const title = trimmedText(args.title)
  const titled = title ? kit.setDocumentTitle(blocks, title) : kit.ensureDocumentTitleHeading(blocks)
  const isWhole = text === undefined || theirs === undefined || hasSameLines(text, theirs)
  const message = tellKeptWords('BlockNote document updated.', isWhole)
  return store(call, shape, titled, message, stored => ({
    blockIds: idsOf(stored),
    createdBlockIds: listNewBlockIds(idsOf(existing), stored),
  }))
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

/** Carries out the tools that change single blocks. */
function changeBlocks(call: DocumentCall): ToolResult {
  const { context, kit, toolName } = call
  const { blocks, shape } = targetDocument(call)
  const args = ARTIFACT_TOOLS.includes(toolName) ? withArtifact(context, call.args) : call.args
  const { blocks: changed, message, success, ...receipt } = kit.applyBlockInsertTool(blocks, toolName, args)
  return success ? store(call, shape, changed, message, () => receipt) : toolFailure(message)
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
    const outcome = kit.applyEmbeddedTableTool(blocks, toolName, args, shape.id, context.runId)
    if (outcome.changed) store(call, shape, outcome.blocks, '', () => ({}))
    return outcome.result
  }
  return isReadingTool(toolName) ? run() : context.edit(run)
}
