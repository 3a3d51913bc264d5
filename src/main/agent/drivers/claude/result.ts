import type { SDKMessage, SDKResultMessage } from '@anthropic-ai/claude-agent-sdk'
import type { AgentRunEvent, RunUsage } from '../../../../shared/agent-tools/agent-run.ts'
import type { ClaudeCredential } from '../../programs/claude-credential.ts'

/** Why the turn failed, or undefined when it didn't. */
export function claudeResultError(result: SDKResultMessage): string | undefined {
  if (result.subtype === 'success' && !result.is_error) return undefined
  const texts = result.subtype === 'success' ? [result.result] : result.errors
  const text = texts.filter(Boolean).join('\n')
  if (text) return text
  if (result.subtype !== 'success') return `Claude Agent stopped with ${result.subtype.replaceAll('_', ' ')}.`
  return result.api_error_status
    ? `Claude Agent request failed with API status ${result.api_error_status}.`
    : 'Claude Agent request failed.'
}

/**
 * Claude Code goes on for minutes when its key or sign-in is refused. One more try is enough, in case that it has
 * renewed the sign-in meanwhile.
 */
export function isSignInRefusal(message: SDKMessage): boolean {
  if (message.type === 'result') return message.subtype === 'success' && message.api_error_status === 401
  if (message.type !== 'system' || message.subtype !== 'api_retry') return false
  return message.error === 'authentication_failed' && message.attempt > 1
}

export function signInRefusedEvent({ kind }: ClaudeCredential): AgentRunEvent {
  const message =
    kind === 'api-key'
      ? 'The Anthropic API key was not accepted.'
      : 'Claude Code is signed out. Type /login to sign in, then try again.'
  const details =
    kind === 'api-key'
      ? 'Anthropic refused the API key (status 401). It may be mistyped, expired or revoked. Replace it under Claude Agent in the Agent menu, or where ANTHROPIC_API_KEY is set.'
      : 'Anthropic refused the sign-in of Claude Code (status 401).'
  return { type: 'error', errorText: details, failure: { message, details } }
}

const count = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

/** What each session has cost so far, as Claude last told it. */
const sessionCosts = new Map<string, number>()

/** Adds up the turns that one run takes when messages are steered into it. */
export class UsageCounter {
  #usage: RunUsage | undefined
  #costUsd: number | undefined

  /** The run's usage so far; undefined when Claude told none. */
  add(result: SDKResultMessage, isResumed: boolean): RunUsage | undefined {
    const { input_tokens, output_tokens, cache_read_input_tokens, cache_creation_input_tokens } =
      result.usage ?? {}
    const sum = (known: number | undefined, more: unknown) => (known ?? 0) + count(more)
    const before = this.#usage
    const inputTokens = sum(before?.inputTokens, input_tokens)
    const outputTokens = sum(before?.outputTokens, output_tokens)
    const cacheReadTokens = sum(before?.cacheReadTokens, cache_read_input_tokens)
    const cacheWriteTokens = sum(before?.cacheWriteTokens, cache_creation_input_tokens)
    const totalTokens = inputTokens + outputTokens + cacheReadTokens + cacheWriteTokens
    this.#addCost(result, isResumed)
    if (totalTokens === 0 && !this.#costUsd) return undefined
    const [model] = Object.entries(result.modelUsage ?? {})
      .map(([name, usage]) => ({
        name: usage.canonicalModel ?? name,
        contextWindow: usage.contextWindow,
        tokens:
          count(usage.inputTokens) +
          count(usage.outputTokens) +
          count(usage.cacheReadInputTokens) +
          count(usage.cacheCreationInputTokens),
      }))
      .sort((one, other) => other.tokens - one.tokens)
    this.#usage = {
      inputTokens,
      outputTokens,
      totalTokens,
      cacheReadTokens,
      cacheWriteTokens,
      ...(this.#costUsd !== undefined && { costUsd: this.#costUsd }),
      ...(model && { model: model.name }),
      ...(model && model.contextWindow > 0 && { modelContextWindow: model.contextWindow }),
    }
    return this.#usage
  }

  /**
   * Claude tells what the whole session has cost, also before this run. Of a session that was resumed after a restart
   * nobody knows how much of it is new, so its first turn has no cost.
   */
  #addCost({ session_id, total_cost_usd: total }: SDKResultMessage, isResumed: boolean): void {
    if (!Number.isFinite(total) || total < 0) return
    const before = sessionCosts.get(session_id) ?? (isResumed ? undefined : 0)
    sessionCosts.set(session_id, total)
    if (before !== undefined) this.#costUsd = (this.#costUsd ?? 0) + Math.max(0, total - before)
  }
}
