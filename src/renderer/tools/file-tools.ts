import { z } from 'zod'
import { isPathInsideRoot, resolvePath } from '../../shared/file-paths.ts'
import { utf8ByteLength } from '../../shared/utf8.ts'
import { trackContentCreated } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { followDeletedEntries, settleEditors } from '../files/project-files.ts'
import { NOT_CHANGED_YET, noteMade } from '../surface/agent-reads.ts'
import { beginAgentWrite, readFromLiveEditor, unknownToAgent } from '../surface/live-readers.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'
import type { ToolCallOrigin } from './call-origin.ts'
import { type ToolErrorCode, type ToolExecutor, toolErrorWithCode, toolSuccess } from './tool-executor.ts'

/** The tools by which an agent writes and deletes files. */

const MAX_WRITE_BYTES = 1_000_000

const path = z.string().trim().min(1)
const writeArguments = z.strictObject({
  content: z.string(),
  destination: z.enum(['scratch', 'workspace']).default('scratch'),
  overwrite: z.boolean().default(false),
  path,
})
const deleteArguments = {
  directory: z.strictObject({ path, recursive: z.boolean().default(false) }),
  file: z.strictObject({ path }).transform(({ path }) => ({ path, recursive: false })),
}

const invalid = (message: string) => toolErrorWithCode('INVALID_ARGUMENT', message)
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** The code that tells an agent whether another call can help. The first words that fit count. */
function codeOf(text: string, codes: readonly [RegExp, ToolErrorCode][]): ToolErrorCode {
  return codes.find(([words]) => words.test(text))?.[1] ?? 'INTERNAL_ERROR'
}

export function createWriteFileExecutor({ projectId, workspacePath }: ToolCallOrigin): ToolExecutor {
  return async (_toolName, args, { runId, signal }) => {
    const parsed = writeArguments.safeParse(args)
    if (!parsed.success) {
      return invalid(
        'Invalid write arguments: pass `path`, `content`, and optionally `destination` ("scratch" or "workspace") and `overwrite`. Check the tool schema and resend.',
      )
    }
    const { content, destination, overwrite, path } = parsed.data
    if (utf8ByteLength(content) > MAX_WRITE_BYTES) {
      return invalid(
        `The content exceeds the ${MAX_WRITE_BYTES}-byte limit for one write. Split it, or keep it out of the project.`,
      )
    }
    if (path.startsWith('/'))
      return invalid(`${path} is absolute. Pass a path relative to the ${destination} root.`)
    signal.throwIfAborted()
    return destination === 'scratch'
      ? writeScratchFile({ content, overwrite, relativePath: path, workspacePath })
      : writeProjectFile({ content, overwrite, path, projectId, runId, workspacePath })
  }
}

async function writeProjectFile({
  content,
  overwrite,
  path,
  projectId,
  runId,
  workspacePath,
}: {
  content: string
  overwrite: boolean
  path: string
  projectId: string
  runId: string | undefined
  workspacePath: string
}) {
  const filePath = resolvePath(workspacePath, path)
  try {
    if (overwrite) {
      await settleEditors(filePath)
      const currentContent = await unknownToAgent(filePath, runId)
      if (currentContent !== undefined)
        return toolSuccess({ currentContent, destination: 'workspace', path }, NOT_CHANGED_YET)
    }
    const showInEditors = beginAgentWrite(filePath, content, runId)
    await ipc.client.workspace.writeWorkspaceFile({
      content,
      filePath,
      refuseExisting: !overwrite,
      sparesGit: true,
    })
    await showInEditors()
    noteMade(filePath, runId, content)
  } catch (error) {
    const text = messageOf(error)
    const code = codeOf(text, [[/outside|already exists|reserved|CONFLICT/i, 'INVALID_ARGUMENT']])
    return toolErrorWithCode(code, `${path} was not written: ${text}`)
  }
  if (!overwrite && runId) trackContentCreated('file', { attribution: { origin: 'agent', run_id: runId } })
  sendWindowEvent('corvana:workspace-files-change', { rootPath: workspacePath })
  // An editor that isn't ready has nothing of the user's.
  const shown = await readFromLiveEditor(projectId, [], filePath).catch(() => undefined)
  const isWhole = !shown || shown.format === 'json' || shown.content.trim() === content.trim()
  const kept = isWhole ? '' : ' What the user has written in it since you last read it stays.'
  return toolSuccess({ destination: 'workspace', path }, `Wrote ${path} into the project's Files.${kept}`)
}

async function writeScratchFile(file: Parameters<typeof ipc.client.workspace.writeAgentScratchFile>[0]) {
  const { relativePath: path } = file
  try {
    await ipc.client.workspace.writeAgentScratchFile(file)
  } catch (error) {
    const text = messageOf(error)
    if (/EEXIST|already exists/.test(text)) {
      return invalid(
        `${path} already exists in scratch. Pass overwrite: true to replace it, or choose another name.`,
      )
    }
    const code = codeOf(text, [[/outside this Run's scratch/, 'INVALID_ARGUMENT']])
    return toolErrorWithCode(code, `${path} was not written: ${text}`)
  }
  return toolSuccess(
    { destination: 'scratch', path },
    `Wrote ${path} to this Run's scratch directory. It is not in the user's Files; use destination "workspace" when they asked for a file in the project.`,
  )
}

const INVALID_DELETE = {
  directory:
    'Invalid delete arguments: pass one workspace folder path and, to delete a folder that still has content, recursive: true. Check the tool schema and resend.',
  file: 'Invalid delete arguments: pass one workspace file path. Check the tool schema and resend.',
}

export function createDeleteExecutor(
  { workspacePath }: ToolCallOrigin,
  kind: 'directory' | 'file',
): ToolExecutor {
  return async (_toolName, args, { signal }) => {
    const parsed = deleteArguments[kind].safeParse(args)
    if (!parsed.success) return invalid(INVALID_DELETE[kind])
    const { path, recursive } = parsed.data
    let entryPath = resolvePath(workspacePath, path)
    try {
      signal.throwIfAborted()
      await settleEditors(entryPath)
      const request = { entryPath, kind, recursive, rootPath: workspacePath, sparesGit: true }
      // As the disk spells it, which is how Tasks know it.
      entryPath = (await ipc.client.workspace.deleteWorkspaceEntry(request)).entryPath
    } catch (error) {
      const text = messageOf(error)
      const code = codeOf(text, [
        [/outside|reserved/, 'INVALID_ARGUMENT'],
        [/not a file|not a folder/, 'RESOURCE_TYPE_MISMATCH'],
        [/is not empty/, 'CONFLICT'],
      ])
      return toolErrorWithCode(code, `${path} was not deleted: ${text}`)
    }
    sendWindowEvent('corvana:workspace-files-change', { rootPath: workspacePath })
    await closeTasksOf(entryPath, workspacePath)
    const contents = recursive ? ' with its contents' : ''
    return toolSuccess(
      { path, recoverable: true },
      `Moved to the Trash${contents}: ${path}. The user can restore it from there.`,
    )
  }
}

async function closeTasksOf(entryPath: string, workspacePath: string): Promise<void> {
  const workspace = getWorkspace()
  if (!workspace || !isPathInsideRoot(workspace.rootPath, workspacePath)) return
  await followDeletedEntries(workspace.projectId, [entryPath])
}
