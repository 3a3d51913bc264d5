import type { ToolResult } from '../../../shared/agent-tools/tool-result.ts'
import { findConversationArtifact } from '../../../shared/conversation-artifact.ts'
import {
  type AgentBlock,
  isPlaceholderDocumentTitle,
  listNewBlockIds,
  splitTrailers,
  withAssetAttachment,
} from '../../../shared/document/index.ts'
import { trimmedText } from '../../../shared/unknown-values.ts'
import { besideTyping, settled } from '../../base/beside-typing.ts'
import { answerWhenSaved } from '../../tools/answer-when-saved.ts'
import { type ToolCallOptions, toolFailure, toolSuccess } from '../../tools/tool-executor.ts'
import { resolveAppendTitle, setDocumentTitle, type TitledBlock } from '../blocks/document-title.ts'
import { storeOpenCells } from '../blocks/open-cells.ts'
import type { DocumentEditor, PartialDocumentBlock } from '../document-schema.ts'
import type { DocumentSession } from '../document-session.ts'
import { readingOfMarkdown } from '../markdown/markdown-reader.ts'
import { hasSameLines, keepMine, mergeTexts } from '../markdown/merge-texts.ts'
import { WrittenText } from '../markdown/written-text.ts'
import { replaceBlocks, textWithoutIds } from '../replace-blocks.ts'
import { validateEmbeddedTables } from './agent-block.ts'
import { editAsAgent } from './agent-edit.ts'
import { applyBlockInsertTool } from './block-tools.ts'
import { applyEmbeddedTableTool } from './embedded-table.ts'
import { keepWords, withoutRests } from './kept-words.ts'
import type { TypedBlocks } from './typed-blocks.ts'

/** A call of an agent's on an open document that is ready for it. */
export interface DocumentToolCall {
  args: Record<string, unknown>
  options: ToolCallOptions
  session: DocumentSession
  toolName: string
  /** When the agent last read the document. What the user has written since, it can't know of. */
  knownSince: () => number
  typed: TypedBlocks
}

type DocumentBlock = DocumentEditor['document'][number]

/** Whoever types sees his letters late when the text of such a document is written beside a change. */
const LONG_MS = 10

export const CANCELLED = 'Tool execution was cancelled because this document tab is no longer active.'
const UPDATED = 'Current document updated.'
const USER_HAS_WRITTEN =
  'The user has written there since you last read the document: those words stay in a block of their own.'
const USER_HAS_CHANGED_LINES =
  'The user has written in the document since you last read it: those lines stay as the user has them.'

/** The blocks of the editor. They are its own objects as long as nothing changes them. */
export const blocksOf = ({ document }: DocumentEditor) => document as unknown as AgentBlock[]

const show = (editor: DocumentEditor, blocks: readonly unknown[]) =>
  replaceBlocks(editor, blocks as PartialDocumentBlock[])

/** Makes a change, stores it and says which blocks it concerned. `written` is the whole text, where the agent gave one. */
async function change(
  { options, session, typed }: DocumentToolCall,
  edit: () => void,
  message: string | (() => string),
  { receiptOf, written }: { receiptOf?: () => Record<string, unknown>; written?: string } = {},
): Promise<ToolResult> {
  const { editor, resource, title } = session
  const { agentReads } = resource
  const started = performance.now()
  // Who has read nothing learns nothing of the rest.
  const isNoted = written !== undefined || agentReads.lastOf(options.runId).content !== undefined
  const before = isNoted ? session.toMarkdown() : ''
  const isLong = performance.now() - started > LONG_MS
  try {
    editAsAgent(editor, options.runId, edit)
  } catch (error) {
    // The kit takes no block that its schema doesn't know, and nothing of the change is left then.
    console.warn('An agent’s change was refused by the editor.', error)
    return toolFailure('block content is invalid.')
  }
  // Writing and storing a long document takes as long as changing it.
  let after = isLong || !isNoted ? written : session.toMarkdown()
  await settled(100)
  // What the user types meanwhile the agent doesn't know.
  if (isNoted && typed.since(started).length === 0) after ??= session.toMarkdown()
  if (after !== undefined) agentReads.noteChange(options.runId, { after, before, known: written })
  const data = { id: resource.tab.id, title: session.shownTitle, ...receiptOf?.() }
  if (title.isPending) await title.commit()
  return answerWhenSaved(resource, toolSuccess(data, typeof message === 'string' ? message : message()))
}

/** Reads a new text and does what comparing it with the shown one needs. The document stays as it is. */
function* readText({ editor }: DocumentSession, markdown: string): Generator<void, WrittenText> {
  const written = yield* WrittenText.reading(editor, markdown)
  for (const block of [...editor.document, ...written.blocks]) {
    textWithoutIds(block as DocumentBlock)
    yield
  }
  return written
}

/** Puts a new text in place of the whole document, gives it another title, or both. */
export async function updateDocument(call: DocumentToolCall): Promise<ToolResult> {
  const { args, knownSince, options, session, typed } = call
  const { editor, resource } = session
  const { markdown } = args
  const before = editor.document
  const shown = session.toMarkdown()
  const [base, ...older] = resource.agentReads.knownTo(options.runId, shown)
  const since = base === undefined ? knownSince() : performance.now()
  const read = (text: string) => besideTyping(readText(session, text), options.signal)
  // What it has read is what it has changed: what the user has written since stays where it is.
  const text = typeof markdown === 'string' ? withLastLineEnd(markdown) : undefined
  const merged =
    text === undefined || base === undefined ? text : mergeTexts(base, shown, text, keepMine, older)
  const written = merged === undefined ? undefined : await read(merged)
  if (written) {
    const issue = validateEmbeddedTables(written.blocks as AgentBlock[])
    if (issue) return toolFailure(issue)
    await settled(50)
    if (options.signal.aborted || !session.isOpen) return toolFailure(CANCELLED)
    options.assertAccess?.()
    storeOpenCells(editor)
  }
  const ids = editor.document.map(({ id }) => id)
  const [heading] = editor.document
  // A document keeps its name unless it is given another one.
  const title =
    trimmedText(args.title) || (session.hasOwnTitle && session.shownTitle ? heading?.content : undefined)
  let isWhole = text === undefined || merged === undefined || hasSameLines(merged, text)
  const edit = () => {
    if (written) {
      const keptBlocks = typed.since(since)
      if (keptBlocks.some(({ content }) => Array.isArray(content) && content.length > 0)) isWhole = false
      session.rewrite(written, { before, isNamed: trimmedText(args.title) !== '', keptBlocks })
    }
    if (!title) return
    const blocks = editor.document
    const titled = setDocumentTitle(blocks as TitledBlock[], title as string) as DocumentBlock[]
    // To show all blocks of a long document once more takes a while.
    if (textWithoutIds(titled[0]!) !== textWithoutIds(blocks[0]!)) show(editor, titled)
  }
  const message = () => (isWhole ? UPDATED : `${UPDATED} ${USER_HAS_CHANGED_LINES}`)
  const receiptOf = () => ({
    blockIds: editor.document.map(({ id }) => id),
    createdBlockIds: listNewBlockIds(ids, blocksOf(editor)),
  })
  return change(call, edit, message, { receiptOf, written: text })
}

/** Adds a text at the end. A document without a name takes the one that the text brings along. */
export async function appendMarkdown(call: DocumentToolCall): Promise<ToolResult> {
  const { args, options, session } = call
  const { editor, resource } = session
  const parts = splitTrailers(typeof args.markdown === 'string' ? args.markdown : '')
  const read = await besideTyping(readingOfMarkdown(editor, parts), options.signal)
  const added = read.blocks as unknown as AgentBlock[]
  const issue = validateEmbeddedTables(added)
  if (issue) return toolFailure(issue)
  if (!session.isOpen) return toolFailure(CANCELLED)
  options.assertAccess?.()
  storeOpenCells(editor)
  const { dropsLeadingHeading, title } = resolveAppendTitle({
    appendedBlocks: added,
    requestedTitle: trimmedText(args.title) || undefined,
    titleAdoptable: [session.shownTitle, resource.tab.title].every(isPlaceholderDocumentTitle),
  })
  const known = editor.document.map(({ id }) => id)
  const edit = () => {
    const blocks = blocksOf(editor)
    // The empty line at the end goes on waiting there for what the user writes.
    const end = blocks.length - (isEmptyLine(blocks.at(-1)!) ? 1 : 0)
    const whole = blocks.toSpliced(end, 0, ...added.slice(dropsLeadingHeading ? 1 : 0))
    show(editor, title === undefined ? whole : setDocumentTitle(whole, title))
  }
  const receiptOf = () => ({ createdBlockIds: listNewBlockIds(known, blocksOf(editor)) })
  return change(call, edit, UPDATED, { receiptOf })
}

/** Carries out the tools that change single blocks. */
export function changeBlocks(call: DocumentToolCall): ToolResult | Promise<ToolResult> {
  const { knownSince, options, session, toolName, typed } = call
  const { editor } = session
  let { args } = call
  if (toolName === 'blocknote_insert_asset' || toolName === 'blocknote_set_table_file') {
    const artifact = findConversationArtifact(trimmedText(args.artifactRef), options.conversationArtifacts)
    if (!artifact) {
      return toolFailure(
        'No document image asset found. Use latest, an Artifact ID, or an asset reference already accepted by this conversation.',
      )
    }
    if (artifact.kind !== 'image') {
      return toolFailure('Only generated image assets can be inserted into a document.')
    }
    args = withAssetAttachment(args, artifact)
  }
  const before = blocksOf(editor)
  const { blocks, message, success, ...receipt } = applyBlockInsertTool(before, toolName, args)
  if (!success) return toolFailure(message)
  const changed = { after: blocks, before, updatedId: receipt.updatedBlockId }
  const after = withoutRests(typed, knownSince(), changed)
  const kept = keepWords(editor, typed, knownSince(), { ...changed, after })
  const edit = () => {
    show(editor, kept?.blocks ?? after)
    kept?.follow?.()
  }
  return change(call, edit, kept ? `${message} ${USER_HAS_WRITTEN}` : message, { receiptOf: () => receipt })
}

/** Carries out a tool on a table that stands in the document. */
export async function changeTable(call: DocumentToolCall): Promise<ToolResult> {
  const { args, options, session, toolName } = call
  const { editor, resource } = session
  const { blocks, changed, result } = applyEmbeddedTableTool(
    blocksOf(editor),
    toolName,
    args,
    resource.tab.id,
    options.runId,
  )
  if (!changed) return result
  const { message, success } = await change(call, () => show(editor, blocks), result.message)
  return success ? { ...result, message } : toolFailure(message)
}

function isEmptyLine({ children = [], content, type }: AgentBlock): boolean {
  return type === 'paragraph' && Array.isArray(content) && content.length + children.length === 0
}

/** Agents leave it out, and other programs miss it. */
function withLastLineEnd(markdown: string): string {
  return markdown === '' || markdown.endsWith('\n') ? markdown : `${markdown}\n`
}
