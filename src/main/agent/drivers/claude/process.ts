import type { SpawnedProcess, SpawnOptions } from '@anthropic-ai/claude-agent-sdk'
import { AgentProcess } from '../../programs/agent-process.ts'

/**
 * Starts Claude Code as one of the agents' processes, none of which outlives the application. `complain` gets what it
 * writes when it can't go on.
 */
export function claudeSpawner(complain: (text: string) => void, ended: () => void = () => {}) {
  return ({ command, args, cwd, env, signal }: SpawnOptions): SpawnedProcess => {
    const environment = Object.fromEntries(
      Object.entries(env).filter((entry): entry is [string, string] => entry[1] !== undefined),
    )
    const started = new AgentProcess({ role: 'claude-agent', executable: command, args, environment, cwd })
    const { child } = started
    child.stderr.setEncoding('utf8').on('data', complain)
    void started.exited.then(ended)
    signal.addEventListener('abort', () => void started.stop('shutdown'), { once: true })
    return child
  }
}
