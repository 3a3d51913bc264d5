import { ValueStore } from '../base/value-store.ts'

/**
 * The pictures and videos of the web that the user wanted to see where a stranger, or an agent, may have put them: an
 * address tells its owner who looks at it, and can carry out what an agent has read. Until then none is asked for.
 */
export const allowedWebMedia = new ValueStore<ReadonlySet<string>>(new Set())

export function allowWebMedia(...addresses: string[]): void {
  allowedWebMedia.set(new Set([...allowedWebMedia.get(), ...addresses]))
}
