/*
 * Opens files of the workspace and web addresses as Tasks for an agent and reports what came of
 * it. Both entry points check their whole list before they open the first item, and a fault found
 * there is already a failure result that goes back to the caller unchanged. The items are then
 * opened one after another, each resulting tab is described by openedTask, and opened words the
 * final answer.
 */
import { isPathInsideRoot, lastPathSegment, resolvePath } from '../../shared/file-paths.ts'
import { canOpenFile } from '../../shared/file-types.ts'
import { webHostName } from '../../shared/tasks/browser-address.ts'
import { groupOfTask } from '../../shared/tasks/task-groups.ts'
import { findTask, shownTaskTitle } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { trackResourceCreatedByAgent } from '../base/analytics.ts'
import { ipc } from '../base/ipc.ts'
import { createWorkspaceTab, openFileAsTask } from '../tasks/create-task.ts'
import { getWorkspaceOf, type OpenWorkspace } from '../workspace/workspace-store.ts'
import { looseAgentOf } from './call-origin.ts'
import type { TaskToolContext } from './task-changes.ts'
import { toolErrorWithCode, toolFailure, toolSuccess } from './tool-executor.ts'

/** Opens files and web pages as Tasks. Everything is checked first, so that a fault opens nothing. */

const MAX_URL_LENGTH = 2048

const refused = (message: string) => toolErrorWithCode('INVALID_ARGUMENT', message)

/** The path of a file that an agent wants to open, as the disk spells it, or what is wrong with it. */
async function fileToOpen(rawPath: string, rootPath: string) {
  const filePath = resolvePath(rootPath, rawPath)
  // The answer has two parts: path is set when the file may be opened, and missing helps to word
  // the refusal when it is not.
  const { missing, path } = await ipc.client.workspace.isWorkspaceFilePathContained({ filePath })
  // A file may also be named by the project's real folder, which agents work in.
  if (path === undefined && !isPathInsideRoot(rootPath, filePath))
    return refused(`Path is outside the workspace: ${rawPath}. Only files inside the project can be opened.`)
  if (!canOpenFile({ fileName: lastPathSegment(filePath), kind: 'file' })) {
    return refused(
      `Unsupported file for a Task: ${rawPath}. Markdown, canvas, table, code, image, audio, video and PDF files can be opened.`,
    )
  }
  // Only a path that the containment check handed back is opened; lying inside the root by its
  // text is not enough. Without one, missing tells a file that isn't there from one that leads
  // outside or is no file.
  if (path !== undefined) return path
  return refused(
    missing
      ? `No such file in the workspace: ${rawPath}.`
      : `Path is outside the workspace or is not a file: ${rawPath}.`,
  )
}

export async function openFiles(
  paths: readonly string[],
  groupId: string | undefined,
  { runId, workspace: { projectId, rootPath } }: TaskToolContext,
) {
  const files: string[] = []
  for (const rawPath of paths) {
    const file = await fileToOpen(rawPath, rootPath)
    // A string is a path to open. Anything else is a refusal, which ends the call while nothing
    // has been opened yet.
    if (typeof file !== 'string') return file
    files.push(file)
  }
  const tasks = []
  for (const path of files) {
    // Read afresh in each round, because the workspace may change while the previous file is being
    // opened. It is also the state from before this file opens, which the reuse test below depends
    // on. Tabs from earlier rounds stay open when the loop stops here.
    const before = getWorkspaceOf(projectId)
    if (!before) return toolFailure('The workspace switched, so the remaining files were not opened.')
    const file = { name: lastPathSegment(path), path }
    const tab = await openFileAsTask({ background: true, file, groupId })
    if (!tab) continue
    // A tab whose id was there before the opening was reused, so it is reported as such and not
    // tracked as created by the agent.
    const isOpen = findTask(before.tabs, tab.id) !== undefined
    if (!isOpen) trackResourceCreatedByAgent(tab.kind, runId)
    tasks.push(openedTask(projectId, tab, isOpen))
  }
  return opened(tasks, files.length)
}

/** What is wrong with an address, or nothing. */
function urlFault(address: string) {
  // No base is given, so a relative address fails to parse just like malformed text and gets the
  // same message as a scheme other than http or https.
  const url = address.length <= MAX_URL_LENGTH && URL.canParse(address) ? new URL(address) : undefined
  if (!url || !['http:', 'https:'].includes(url.protocol))
    return refused(`Not an absolute http or https URL under 2048 characters: ${address}.`)
  if (!url.username && !url.password) return undefined
  return refused(
    'A URL with an embedded username or password is refused. Ask the user to sign in on the page instead.',
  )
}

export async function openUrls(
  { titles = [], urls }: { titles?: readonly string[]; urls?: readonly string[] },
  groupId: string | undefined,
  { origin, runId, workspace }: TaskToolContext,
) {
  const { projectId } = workspace
  for (const address of urls ?? []) {
    const fault = urlFault(address)
    if (fault) return fault
  }
  const tasks = []
  // Without urls the list holds a single undefined, which opens one browser Task without an
  // address. An empty urls array opens nothing and ends in a failure.
  const addresses = urls ?? [undefined]
  for (const [index, url] of addresses.entries()) {
    // Titles belong to addresses by position. A missing or empty one falls back to webHostName,
    // and the custom title mode is then left unset.
    const title = titles[index]
    const tab = await createWorkspaceTab('browser', groupId, {
      activate: false,
      ...(title ? { browserTitleMode: 'custom', title } : { title: webHostName(url) }),
      source: 'agent_tool',
      sourceAgentTabId: looseAgentOf(workspace, origin),
      url,
    })
    if (!tab) continue
    trackResourceCreatedByAgent(tab.kind, runId)
    tasks.push(openedTask(projectId, tab, false))
  }
  return opened(tasks, addresses.length)
}

function openedTask(projectId: string, tab: WorkspaceTab, reused: boolean) {
  // Looked up after the opening, since a snapshot from before would not place a new tab in its
  // group. The cast admits that the workspace may be gone by now; the entry then simply has no
  // groupId.
  const group = groupOfTask((getWorkspaceOf(projectId) as OpenWorkspace | undefined)?.groups ?? [], tab.id)
  const { filePath, id, kind } = tab
  return {
    ...(filePath && { filePath }),
    ...(group && { groupId: group.id }),
    id,
    kind,
    ...(reused && { reused }),
    title: shownTaskTitle(tab),
  }
}

/**
 * Opening some of the items still counts as success: with three asked for and two opened, the
 * message ends in "1 could not be opened." Only an empty list is a failure.
 */
function opened(tasks: ReturnType<typeof openedTask>[], asked: number) {
  if (tasks.length === 0) return toolFailure('The Tasks could not be opened.')
  const rest = tasks.length < asked ? ` ${asked - tasks.length} could not be opened.` : ''
  return toolSuccess({ tasks }, `Opened ${tasks.length} Task(s).${rest}`)
}
