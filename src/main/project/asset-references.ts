import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { z } from 'zod'
import { isDraftableKind } from '../../shared/tasks/task-kinds.ts'
import { ASSET_ID_PATTERN, closedDraftTabs, type WorkspaceTab } from '../../shared/workspace-record.ts'
import { fileErrorCode, isNotFound } from '../base/file-errors.ts'
import { findFiles } from '../base/file-search-index.ts'
import { readFileBytes, readFileText } from '../base/read-file.ts'
import { isNewerRecord } from '../base/stored-json.ts'
import {
  projectDataDirectoryOf,
  resolveWorkspaceEntryPath,
  WorkspacePathBoundaryError,
} from '../base/workspace-paths.ts'
import { conversationsFolderOf } from './project-directory.ts'
import { readWorkspaceRecord } from './stored-workspace.ts'

/** Documents keep the pictures of callouts and toggles inside an encoded value, where the colon is escaped. */
const CITATION = /asset(?::|%3[Aa])(sha256-[0-9a-f]{64})/g

const CITATION_LENGTH = 'asset%3Asha256-'.length + 64
const PIECE_BYTES = 1024 * 1024

/** The assets that stored data cites. Text is searched as it is, anything else as its JSON. */
export async function assetReferencesIn(data: unknown): Promise<Set<string>> {
  if (!(data instanceof Uint8Array))
    return assetReferencesIn(Buffer.from(typeof data === 'string' ? data : (JSON.stringify(data) ?? '')))
  const bytes = Buffer.from(data.buffer, data.byteOffset, data.byteLength)
  const references = new Set<string>()
  for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
    // Others take their turn while a long text is searched.
    if (start > 0) await setImmediate()
    // A citation has none but ASCII characters, and may lie across the border of two pieces.
    const piece = bytes.toString('latin1', Math.max(0, start - CITATION_LENGTH), start + PIECE_BYTES)
    for (const [, id = ''] of piece.matchAll(CITATION)) references.add(id)
  }
  return references
}

const attachments = z
  .array(z.object({ assetRef: z.string().optional() }))
  .optional()
  .catch(undefined)
const ConversationAssetsSchema = z.object({
  id: z.string(),
  messages: z.array(
    z
      .object({
        artifacts: attachments,
        inputFiles: attachments,
        inputImages: attachments,
        inputPdfs: attachments,
      })
      .catch({}),
  ),
})

/** The assets of a stored conversation's messages, or undefined when they can't be told. */
function conversationAssetReferences(value: unknown, id: string): Set<string> | undefined {
  // A newer version may attach files elsewhere in it.
  if (isNewerRecord(value)) return undefined
  const conversation = ConversationAssetsSchema.safeParse(value).data
  if (conversation?.id !== id) return undefined
  const attached = conversation.messages.flatMap(message =>
    Object.values(message).flatMap(list => list ?? []),
  )
  return new Set(
    attached.flatMap(({ assetRef }) => (assetRef && ASSET_ID_PATTERN.test(assetRef) ? [assetRef] : [])),
  )
}

/** Whether a Task's file is one of the application's own, whose text may cite assets. */
export function hasNativeFile(tab: WorkspaceTab): tab is WorkspaceTab & { filePath: string } {
  if (!tab.filePath) return false
  return tab.fileType !== undefined || isDraftableKind(tab.kind)
}

export function tabSourceId(tabId: string): string {
  return `tab:${tabId}`
}

export function fileSourceId(workspacePath: string, filePath: string): string {
  return `file:${path.relative(workspacePath, filePath).split(path.sep).join('/')}`
}

/**
 * What a workspace file cites now; a missing file cites nothing. Undefined for a path outside the workspace, and for a
 * file that cannot be read at the moment: it keeps its pictures, and keeps nobody from the rest of the project.
 */
export async function readFileReferences(
  workspacePath: string,
  filePath: string,
): Promise<{ sourceId: string; refs: Set<string> } | undefined> {
  try {
    const { canonicalPath, resolvedPath } = await resolveWorkspaceEntryPath(workspacePath, filePath, {
      allowMissing: true,
    })
    const content = await readFileBytes(canonicalPath).catch(error => {
      if (isNotFound(error)) return ''
      throw error
    })
    return {
      sourceId: fileSourceId(path.resolve(workspacePath), resolvedPath),
      refs: await assetReferencesIn(content),
    }
  } catch (error) {
    if (error instanceof WorkspacePathBoundaryError || fileErrorCode(error) !== undefined) return undefined
    throw error
  }
}

/**
 * Everything in the project that cites assets, by source id, as it stands there now. The index may have lost a claim, and
 * other programs move files, whose claims are noted under the paths at which the application last saw them.
 */
export async function findCitations(workspacePath: string): Promise<Map<string, Set<string>>> {
  const sources = new Map([
    ...(await readTabSources(workspacePath)),
    ...(await readConversationSources(workspacePath)),
  ])
  for (const file of await findFiles(workspacePath)) {
    if (!file.fileType) continue
    // What cannot be read now could not be read by the user either.
    const refs = await assetReferencesIn(await readFileBytes(file.path).catch(() => ''))
    if (refs.size > 0) sources.set(fileSourceId(workspacePath, file.path), refs)
  }
  return sources
}

async function readTabSources(workspacePath: string): Promise<Map<string, Set<string>>> {
  const sources = new Map<string, Set<string>>()
  const folder = path.join(projectDataDirectoryOf(workspacePath), 'tabs')
  for (const name of await readdir(folder).catch(() => [])) {
    const id = /^([^.].*)\.(?:json|md)$/.exec(name)?.[1]
    if (id === undefined) continue
    const refs = await assetReferencesIn(await readFileBytes(path.join(folder, name)).catch(() => ''))
    if (refs.size > 0) sources.set(tabSourceId(id), refs)
  }
  const record = await readWorkspaceRecord(workspacePath).catch(() => undefined)
  const closed = record?.closedDrafts?.flatMap(closedDraftTabs) ?? []
  for (const { id, sessionAsset } of [...(record?.tabs ?? []), ...closed]) {
    if (!sessionAsset) continue
    const sourceId = tabSourceId(id)
    sources.set(sourceId, new Set([...(sources.get(sourceId) ?? []), sessionAsset.assetRef]))
  }
  return sources
}

export function conversationFile(workspacePath: string, id: string): string {
  return path.join(conversationsFolderOf(workspacePath), `${id}.json`)
}

/** What the stored conversations cite, by source id. Files that hold no conversation are skipped. */
export async function readConversationSources(workspacePath: string): Promise<Map<string, Set<string>>> {
  const sources = new Map<string, Set<string>>()
  const folder = conversationsFolderOf(workspacePath)
  const names = await readdir(folder).catch(error => {
    if (isNotFound(error) || fileErrorCode(error) === 'ENOTDIR') return []
    throw error
  })
  for (const name of names) {
    if (!name.endsWith('.json')) continue
    const id = name.slice(0, -'.json'.length)
    const refs = await readFileText(path.join(folder, name)).then(
      text => conversationAssetReferences(parseJson(text), id),
      () => undefined,
    )
    if (refs) sources.set(`conversation:${id}`, refs)
  }
  return sources
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // Not a conversation; the caller skips it.
    return undefined
  }
}
