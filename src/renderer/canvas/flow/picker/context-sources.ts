/*
 * Builds the context items that go along with a request, from open tabs, shapes of the current
 * page and chosen files. A tab's listed item holds just its details, and its content is read by
 * readTabContentSummary after the choice, while a layer's text is complete in the list. Reads run
 * inside withContent, which notes a failure in the item's text rather than throwing it.
 */
import type { Editor, TLShape } from 'tldraw'
import {
  summarizeCanvasData,
  summarizeDocumentData,
  summarizeMultiTableData,
} from '../../../../shared/canvas/task-summary.ts'
import {
  activeTabContextItem,
  type ContextItem,
  fileContextItem,
} from '../../../../shared/chat-context/index.ts'
import { summarizeDesignSystemData } from '../../../../shared/design-system/design-system-summary.ts'
import type { TabKind, WorkspaceTab } from '../../../../shared/workspace-record.ts'
import { ipc } from '../../../base/ipc.ts'
import { flushTaskData } from '../../../workspace/editor-requests.ts'
import { shapeName } from '../../shape-names.ts'
import { sizeText, writtenIn } from '../upstream-context.ts'

/** What a request can be given along: files, other Tasks, what lies on the canvas. */

export interface ContextSource {
  item: ContextItem
  /** Beside the name: of which kind it is. */
  detail: string
}

/**
 * Gets what readTabData returned, which is undefined when nothing is stored, the tab has no
 * project, or its file holds malformed JSON.
 */
type Summary = (data: unknown) => string

/**
 * Also decides which tabs can be picked at all: a kind without an entry is neither listed nor
 * found by contextTabOf.
 */
const SUMMARIES: { readonly [Kind in TabKind]?: Summary } = {
  canvas: summarizeCanvasData,
  'design-system': summarizeDesignSystemData,
  document: summarizeDocumentData,
  'multi-table': summarizeMultiTableData,
}

export function flowNodeContextTabItems(tabs: readonly WorkspaceTab[]): ContextSource[] {
  return tabs
    .filter(({ kind }) => SUMMARIES[kind])
    .map(tab => {
      const item = activeTabContextItem(tab)
      const lines = [
        item.text,
        ...(tab.url ? [`URL: ${tab.url}`] : []),
        ...(tab.filePath ? [`File: ${tab.filePath}`] : []),
      ]
      // An untitled tab keeps the label that its item came with. The id stays unchanged, since
      // contextTabOf finds the tab by it.
      return {
        detail: tab.kind === 'design-system' ? 'Design System' : tab.kind,
        item: { ...item, label: tab.title || item.label, text: lines.join('\n') },
      }
    })
}

/** The Task behind an item of the list above. Its content is read when it is chosen. */
export function contextTabOf({ id }: ContextItem, tabs: readonly WorkspaceTab[]): WorkspaceTab | undefined {
  // The prefix has to match the ids that activeTabContextItem gives. An item that finds no tab is
  // picked as it stands, without content.
  return tabs.find(tab => SUMMARIES[tab.kind] && id === `workspace-tab:${tab.id}`)
}

/** The whole content of a Task as text. */
export async function readTabContentSummary(tab: WorkspaceTab): Promise<string> {
  const summary = SUMMARIES[tab.kind]
  if (!summary) return ''
  // What was typed a moment ago belongs to it.
  await flushTaskData({ tabId: tab.id })
  return summary(await readTabData(tab))
}

/**
 * A tab with a file is read from that file, any other from the project's storage. A document's
 * file stays plain text, and the other kinds are parsed as JSON.
 */
async function readTabData({ filePath, id: tabId, kind, projectId }: WorkspaceTab): Promise<unknown> {
  if (filePath) {
    const { content } = await ipc.client.workspace.readWorkspaceFile({ filePath })
    return kind === 'document' ? content : parseJson(content)
  }
  if (projectId === undefined) return undefined
  const tabKind = kind === 'document' ? kind : undefined
  const stored = await ipc.client.canvasStorage.readTabData({ projectId, tabId, tabKind })
  return stored?.data
}

/**
 * Malformed JSON counts as no data, so it doesn't end as a failed read in withContent.
 */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export function flowNodeContextLayerItems(editor: Editor): ContextSource[] {
  return editor.getCurrentPageShapes().map(shape => layerItem(editor, shape))
}

/**
 * The label is the first that isn't empty of the given name, the written text and the type. A
 * shape named "  " with the text "Hello" is therefore called "Hello".
 */
function layerItem(editor: Editor, shape: TLShape): ContextSource {
  const type = shapeName(shape.type, 'picker')
  const text = writtenIn(shape, editor)
  const given = typeof shape.meta.name === 'string' ? shape.meta.name.trim() : ''
  const name = given || text || type
  const lines = [
    `Layer: ${name}`,
    `Type: ${type}`,
    `ID: ${shape.id}`,
    `Position: x ${Math.round(shape.x)}, y ${Math.round(shape.y)}`,
    `Size: ${sizeText(shape, editor)}`,
    ...(text ? [`Content: ${text}`] : []),
  ]
  return {
    detail: type,
    item: { id: `canvas-layer:${shape.id}`, kind: 'canvas', label: name, text: lines.join('\n') },
  }
}

/**
 * Decides where the MIME type doesn't say image: "photo.PNG" with an empty type still counts as
 * one.
 */
const IMAGE_NAME = /\.(?:avif|gif|jpe?g|png|svg|webp)$/i

export const isImageFileItem = ({ filePath, kind, mimeType }: ContextItem): boolean =>
  kind === 'file' &&
  Boolean(filePath) &&
  (mimeType?.startsWith('image/') === true || IMAGE_NAME.test(filePath!))

/** More would leave the agent no room for an answer. */
const MAX_FILE_TEXT = 100_000

/** With what stands in it: the agent of a card can't open files. */
export async function pickedFileItem(file: File): Promise<ContextItem> {
  // A file without a path on disk goes by its name.
  const path = window.workspaceFiles.getPathForFile(file) || file.name
  const item = fileContextItem({ mimeType: file.type, name: file.name, path })
  // Images get no text here; runOptions passes them along as files or paths.
  if (isImageFileItem(item)) return item
  return withContent(item, () => textOf(file))
}

async function textOf(file: File): Promise<string> {
  // A character takes at most 4 bytes in UTF-8, so 400,000 bytes are enough for the 100,000
  // characters kept, and a huge file isn't loaded whole.
  const bytes = await file.slice(0, MAX_FILE_TEXT * 4).arrayBuffer()
  // `stream` lets the cut fall into the middle of a character.
  const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: true })
  // Together with `fatal`, which throws on bytes that aren't UTF-8, this turns binary files away.
  // Either error becomes "read failed" in withContent.
  if (text.includes('\0')) throw new Error('It holds no text.')
  return text.length > MAX_FILE_TEXT ? `${text.slice(0, MAX_FILE_TEXT)}\n…` : text.trim()
}

/**
 * Resolves even if `read` rejects, so the item is picked either way and its text says whether the
 * content is there, empty or unreadable.
 */
export async function withContent(item: ContextItem, read: () => Promise<string>): Promise<ContextItem> {
  try {
    const content = await read()
    return { ...item, text: `${item.text}\n${content ? `Content:\n${content}` : 'Content: empty'}` }
  } catch (error) {
    console.warn('Failed to read flow node context.', error)
    return { ...item, text: `${item.text}\nContent: read failed` }
  }
}
