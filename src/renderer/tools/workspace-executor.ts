/*
 * Passes each workspace tool call on to the executor in charge of it. One table maps tool names to
 * factories, which are called with the origin of the conversation; the executor that comes out
 * receives the tool name too, because several names share a factory. The same table decides what
 * counts as a workspace tool, so an entry there covers both the check and the dispatch.
 */
import type { ToolCallOrigin } from './call-origin.ts'
import { createCloseTabExecutor, createContainerExecutor } from './containers.ts'
import { createDeleteExecutor, createWriteFileExecutor } from './file-tools.ts'
import { createResourceToolExecutor } from './resource-tools.ts'
import { createScheduleExecutor } from './schedules/schedule-tools.ts'
import { createTaskMutationExecutor } from './task-changes.ts'
import { createTaskSearchExecutor } from './task-search.ts'
import { type ToolExecutor, toolFailure } from './tool-executor.ts'

/** Who carries out each of the tools that every conversation about a workspace has. */
const EXECUTORS: Record<string, (origin: ToolCallOrigin) => ToolExecutor> = {
  task_create: createTaskMutationExecutor,
  task_delete: createTaskMutationExecutor,
  task_list: createTaskMutationExecutor,
  task_move: createTaskMutationExecutor,
  task_open_file: createTaskMutationExecutor,
  task_open_url: createTaskMutationExecutor,
  task_schedule_create: createScheduleExecutor,
  task_schedule_update: createScheduleExecutor,
  task_search: createTaskSearchExecutor,
  task_update: createTaskMutationExecutor,
  workspace_close_tab: createCloseTabExecutor,
  workspace_create_container: createContainerExecutor,
  // The two deletions share a factory that needs to know what is being deleted, so a wrapper adds
  // it to the origin.
  workspace_delete_directory: origin => createDeleteExecutor(origin, 'directory'),
  workspace_delete_file: origin => createDeleteExecutor(origin, 'file'),
  workspace_read_resource: createResourceToolExecutor,
  workspace_search_resources: createResourceToolExecutor,
  workspace_write_file: createWriteFileExecutor,
}

export function isWorkspaceToolName(toolName: string): boolean {
  // Own keys only: with a plain lookup, inherited names such as toString would pass as tools. The
  // non-null assertion in the dispatch below relies on this check.
  return Object.hasOwn(EXECUTORS, toolName)
}

export function createWorkspaceToolExecutor(origin: ToolCallOrigin): ToolExecutor {
  // The factory runs anew for each call, so anything an executor keeps in its closure is gone by
  // the next one. A name outside the table gets a failure as its answer and does not throw.
  return (toolName, args, options) =>
    isWorkspaceToolName(toolName)
      ? EXECUTORS[toolName]!(origin)(toolName, args, options)
      : toolFailure('This conversation only supports workspace Task tools and workspace_create_container.')
}
