/*
 * Turns a close request into the texts and the warning state of the confirmation window.
 * describeWorkspaceCloseRequest picks the wording by kind and leaves the common sentence patterns
 * to closeConfirmation and deleteConfirmation. It keeps no state, so the same request gives the
 * same answer.
 */
import type { WorkspaceCloseDialogRequest } from '../../shared/window-records.ts'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'

/** What the confirmation window says before something is closed, deleted or archived. */
export interface CloseConfirmation {
  actionLabel: string
  description: string
  /**
   * Colours the action button and, in the dialog, keeps the first focus from being put on it.
   */
  destructive: boolean
  /** The whole name of what it is about, for the title's tooltip. */
  targetName?: string
  title: string
}

/**
 * An empty title becomes undefined, so the dialog draws no empty name line. The warning is off
 * unless asked for, as the terminal does because its processes stop.
 */
function closeConfirmation(
  request: WorkspaceCloseDialogRequest,
  noun: string,
  description: string,
  destructive = false,
): CloseConfirmation {
  return {
    actionLabel: 'Close',
    description,
    destructive,
    targetName: request.title || undefined,
    title: `Are you sure you want to close this ${noun}?`,
  }
}

/**
 * Takes the object with its determiner, such as "this folder" or "these 2 files", since the
 * sentence must fit both one and several.
 */
function deleteConfirmation(
  request: WorkspaceCloseDialogRequest,
  object: string,
  description: string,
): CloseConfirmation {
  return {
    actionLabel: 'Delete',
    description,
    destructive: true,
    // The title of a request about several files names none of them.
    targetName: request.count === undefined ? request.title || undefined : undefined,
    title: `Are you sure you want to delete ${object}?`,
  }
}

export function describeWorkspaceCloseRequest(request: WorkspaceCloseDialogRequest): CloseConfirmation {
  // Stays undefined without a tabKind, so that each case can choose its own fallback. For
  // 'multi-table' it is "database".
  const draftNoun = request.tabKind && TASK_KIND_LOOKS[request.tabKind].name.toLowerCase()
  switch (request.kind) {
    case 'agent-archive':
      return {
        actionLabel: 'Stop and archive',
        description: 'Archiving will stop all work in progress.',
        destructive: true,
        targetName: request.title || undefined,
        title: 'Stop and archive this chat?',
      }
    // Has no targetName, because it isn't about one thing.
    case 'clear-all':
      return {
        actionLabel: 'Clear all',
        description: 'Closed Tasks can be reopened for 30 days.',
        destructive: true,
        title: 'Are you sure you want to clear all tasks?',
      }
    case 'terminal':
      return closeConfirmation(request, 'terminal', 'Any running processes will stop.', true)
    case 'file-tab':
      return closeConfirmation(request, 'Task', 'The file stays in Files.')
    case 'session-draft':
      return deleteConfirmation(request, `this ${draftNoun ?? 'task'}`, 'You can reopen it for 30 days.')
    case 'group':
      return deleteConfirmation(
        request,
        'this group',
        request.hasFileBackedMembers
          ? 'Its files are kept; Tasks can be reopened.'
          : 'Its Tasks can be reopened for 30 days.',
      )
    case 'directory':
    // Both kinds share the count check, which comes first: a directory request with a count of 2
    // asks about "these 2 files", not "this folder".
    case 'file': {
      if (request.count !== undefined) {
        return deleteConfirmation(
          request,
          `these ${request.count} files`,
          'These files will be moved to the Trash.',
        )
      }
      if (request.kind === 'directory') {
        return deleteConfirmation(request, 'this folder', 'All contents will be moved to the Trash.')
      }
      const noun = draftNoun ?? 'file'
      return deleteConfirmation(request, `this ${noun}`, `This ${noun} will be moved to the Trash.`)
    }
    // A kind that the types don't know can still arrive at run time; it throws instead of asking
    // the wrong question.
    default:
      throw new Error('Unsupported workspace close dialog request.')
  }
}
