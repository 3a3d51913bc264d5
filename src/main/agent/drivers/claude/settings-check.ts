import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { Settings } from '@anthropic-ai/claude-agent-sdk'
import { errorMessage } from '../../../../shared/error-message.ts'
import { settlesWithin } from '../../../../shared/settles-within.ts'
import { UserError } from '../../../base/user-error.ts'

const LIMIT_MS = 10_000

export type ResolveSettings = (options: {
  cwd: string
  settingSources: 'user'[]
}) => Promise<{ effective: Settings }>

/** Settings that could get past the gate of the workspace tools. Without the source that they come from a run may start. */
export class ForbiddenSettings extends UserError {
  override name = 'ForbiddenSettings'
}

/**
 * Hooks are commands that Claude Code runs around every tool call, past the gate that workspace tools have. A run whose
 * settings would bring some along is refused.
 */
export async function verifyClaudeSettings(
  {
    cwd,
    settingSources,
    configDirectory,
  }: { cwd: string; settingSources: 'user'[]; configDirectory: string },
  resolveSettings: ResolveSettings,
): Promise<void> {
  let effective: Settings[]
  try {
    const reading = Promise.all([
      resolveSettings({ cwd, settingSources }).then(resolved => resolved.effective),
      // The library looks where this process would; the user's shell may send Claude Code elsewhere.
      settingSources.length > 0 ? readUserSettings(configDirectory) : {},
    ])
    if (!(await settlesWithin(reading, LIMIT_MS)))
      throw new Error(`Claude Agent settings verification timed out after ${LIMIT_MS}ms.`)
    effective = await reading
  } catch (error) {
    const message = errorMessage(error, String(error))
    throw new UserError(
      `Claude Agent could not verify Hook settings before start; refusing to start the run: ${message}`,
    )
  }
  if (effective.some(({ hooks }) => Object.values(hooks ?? {}).some(list => (list?.length ?? 0) > 0))) {
    throw new ForbiddenSettings(
      'Claude Agent effective settings contain Hooks that could bypass the Corvana ToolGateway; refusing to start the run.',
    )
  }
  if (effective.some(settings => 'policyHelper' in settings && settings.policyHelper)) {
    throw new ForbiddenSettings(
      'Claude Agent effective settings configure a policyHelper that could inject Hooks; refusing to start the run.',
    )
  }
}

async function readUserSettings(configDirectory: string): Promise<Settings> {
  try {
    return JSON.parse(await readFile(path.join(configDirectory, 'settings.json'), 'utf8')) as Settings
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return {}
    throw error
  }
}
