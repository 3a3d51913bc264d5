import { inspect } from 'node:util'
import type { AgentRunEvent } from '../../../../shared/agent-tools/agent-run.ts'

const REDACTED = '[redacted]'
/** Shorter values, such as "1" or "C.UTF-8", are no secrets and would tear holes into every text. */
const MIN_LENGTH = 8

/** Takes known values out of a text, in every form in which an error may quote them. */
export function redactValues(text: string, values: readonly string[]): string {
  const forms = values
    .filter(value => value.length >= MIN_LENGTH)
    .flatMap(value => [value, JSON.stringify(value), JSON.stringify(value).slice(1, -1), inspect(value)])
  // The longest first, so that no part of one is left standing.
  const ordered = [...new Set(forms)].sort((one, other) => other.length - one.length)
  return ordered.reduce((clean, form) => clean.replaceAll(form, REDACTED), text)
}

/**
 * Keeps the key out of a run's events: an agent with a shell can print its own environment. Streamed text is held back
 * while its end could be the beginning of the key.
 */
export class KeyFilter {
  readonly #key: string
  readonly #emit: (event: AgentRunEvent) => void
  #held: { type: 'text-delta' | 'reasoning-delta'; text: string } | undefined

  constructor(key: string, emit: (event: AgentRunEvent) => void) {
    this.#key = key
    this.#emit = emit
  }

  push(event: AgentRunEvent): void {
    if (event.type !== 'text-delta' && event.type !== 'reasoning-delta') {
      this.flush()
      this.#emit(this.#clean(event))
      return
    }
    if (this.#held && this.#held.type !== event.type) this.flush()
    const text = this.#clean((this.#held?.text ?? '') + event.text)
    const heldLength = this.#possibleStart(text)
    const shown = text.slice(0, text.length - heldLength)
    this.#held = heldLength > 0 ? { type: event.type, text: text.slice(-heldLength) } : undefined
    if (shown) this.#emit({ type: event.type, text: shown })
  }

  flush(): void {
    if (this.#held) this.#emit(this.#held)
    this.#held = undefined
  }

  /** How many characters at the end of the text are the key's first ones. */
  #possibleStart(text: string): number {
    let length = Math.min(text.length, this.#key.length - 1)
    while (length > 0 && !text.endsWith(this.#key.slice(0, length))) length -= 1
    return length
  }

  #clean<Value>(value: Value): Value {
    if (typeof value === 'string') return value.replaceAll(this.#key, REDACTED) as Value
    if (Array.isArray(value)) return value.map(item => this.#clean(item)) as Value
    if (typeof value !== 'object' || value === null) return value
    return Object.fromEntries(
      Object.entries(value).map(([name, member]) => [name, this.#clean(member)]),
    ) as Value
  }
}
