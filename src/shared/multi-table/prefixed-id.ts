interface RandomSource {
  crypto?: { randomUUID?: () => string }
}

/** A new id such as "row-…". Pages that are not served securely have no random UUIDs. */
export function createPrefixedId(prefix: string): string {
  const uuid = (globalThis as RandomSource).crypto?.randomUUID?.()
  return `${prefix}-${uuid ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`}`
}
