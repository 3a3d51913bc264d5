import { z } from 'zod'
import { CONTAINER_KINDS } from '../../shared/agent-tools/index.ts'
import { CREATABLE_KINDS } from '../../shared/tasks/task-kinds.ts'

/** What each Task tool takes. An argument that a tool doesn't know refuses the call: it would be ignored in silence. */

const name = z.string().trim().min(1)
const names = z.array(name).min(1).max(20)

const TASK_TOOL_ARGUMENTS = {
  task_create: z
    .strictObject({
      groupId: name.optional(),
      kind: z.enum(CREATABLE_KINDS).optional(),
      markdown: z.string().regex(/\S/).optional(),
      separateGroup: z.boolean().optional(),
      title: name.optional(),
    })
    .refine(({ kind, separateGroup }) => kind === undefined || separateGroup === undefined)
    .refine(({ groupId, kind }) => kind !== undefined || groupId === undefined)
    .refine(({ kind, markdown }) => markdown === undefined || kind === 'document'),
  task_delete: z.strictObject({ taskId: name }),
  task_list: z.strictObject({}),
  task_move: z.strictObject({
    groupId: name.optional(),
    taskIds: names,
    zone: z.enum(['pinned', 'recents']).optional(),
  }),
  task_open_file: z.strictObject({ groupId: name.optional(), paths: names }),
  task_open_url: z.strictObject({
    groupId: name.optional(),
    titles: names.optional(),
    urls: names.optional(),
  }),
  task_update: z.strictObject({ taskId: name, title: name }),
}

export type TaskToolName = keyof typeof TASK_TOOL_ARGUMENTS
export type TaskToolArguments<Name extends TaskToolName> = z.infer<(typeof TASK_TOOL_ARGUMENTS)[Name]>

export function isTaskToolName(toolName: string): toolName is TaskToolName {
  return Object.hasOwn(TASK_TOOL_ARGUMENTS, toolName)
}

export function parseTaskToolArguments<Name extends TaskToolName>(
  toolName: Name,
  args: unknown,
): TaskToolArguments<Name> | undefined {
  const parsed = TASK_TOOL_ARGUMENTS[toolName].safeParse(args)
  return parsed.success ? (parsed.data as TaskToolArguments<Name>) : undefined
}

export const containerArguments = z.strictObject({ kind: z.enum(CONTAINER_KINDS), title: name.optional() })
export const closeArguments = z.strictObject({ tabId: name.optional() })
