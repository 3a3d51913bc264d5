/*
 * Asks a title generator for the common topic of a task group, built from the user's request and
 * the group's context texts, and turns a failure, an abort or an invalid answer into null.
 */
import type { z } from 'zod'
import {
  type GroupName,
  GroupNameSchema,
  type GroupNamingRequestSchema,
  MAX_GROUP_NAME_LENGTH,
} from '../../shared/tasks/group-names.ts'
import { cleanTitleText } from '../../shared/title-text.ts'
import { generateTitle } from './runtime.ts'
import type { TitleGenerator } from './title-generator.ts'

/** A short name for what a group's Tasks have in common, or null: a name is never worth an error. */
export async function nameTaskGroup(
  { driverId, input: { context, currentTitle, prompt } }: z.infer<typeof GroupNamingRequestSchema>,
  signal?: AbortSignal,
  generate: TitleGenerator = generateTitle,
): Promise<GroupName | null> {
  if (signal?.aborted) return null
  const lines = [
    'Name the shared topic of this task group, not the action of opening links.',
    ...(prompt ? [`User request: ${cleanTitleText(prompt)}`] : []),
    ...context.map(text => `Resource or session: ${cleanTitleText(text)}`),
  ]
  const request = { driverId, prompt: lines.join('\n'), signal, ...(currentTitle && { currentTitle }) }
  const answer = await generate({ ...request, isPatient: true }).catch(() => null)
  // The signal may also fire while the generator works, and its late answer is dropped then.
  if (answer === null || signal?.aborted) return null
  // Spreading splits by code point, so the cut can't leave half of a surrogate pair, as in an
  // emoji.
  const title = [...cleanTitleText(answer)].slice(0, MAX_GROUP_NAME_LENGTH).join('')
  return GroupNameSchema.safeParse({ title }).data ?? null
}
