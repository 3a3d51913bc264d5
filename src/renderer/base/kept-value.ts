/**
 * What a page keeps for itself: choices of this machine that belong to no project, such as the last colours. The storage
 * may be switched off, full, or hold what another version wrote. None of that may stop what the user is doing, so reading
 * falls back and writing answers how it went.
 */
export interface KeptValue<Value> {
  read(): Value
  /** Undefined takes it away. False: it couldn't be stored, and holds for as long as the page keeps it itself. */
  write(value: Value | undefined): boolean
}

/** `check` answers undefined for what it can't use. `storage` is asked for late, since even naming it can fail. */
export function keptValue<Value>(
  key: string,
  check: (stored: unknown) => Value | undefined,
  fallback: Value,
  storage = () => localStorage,
): KeptValue<Value> {
  return kept(
    key,
    text => check(JSON.parse(text)),
    fallback,
    value => JSON.stringify(value),
    storage,
  )
}

/** The same for a text, which is stored as it is. */
export function keptText<Value extends string | null | undefined>(
  key: string,
  check: (stored: string) => Value | undefined,
  fallback: Value,
  storage = () => localStorage,
): KeptValue<Value> {
  return kept(key, check, fallback, String, storage)
}

/** What is kept under keys that begin so, as with values that belong to one project or chat each. */
export function keptKeys(prefix: string): string[] {
  try {
    return Object.keys(localStorage).filter(key => key.startsWith(prefix))
  } catch {
    return []
  }
}

function kept<Value>(
  key: string,
  read: (text: string) => Value | undefined,
  fallback: Value,
  write: (value: Value) => string,
  storage: () => Storage,
): KeptValue<Value> {
  return {
    read() {
      try {
        const text = storage().getItem(key)
        return text === null ? fallback : (read(text) ?? fallback)
      } catch {
        return fallback
      }
    },
    write(value) {
      try {
        if (value === undefined) storage().removeItem(key)
        else storage().setItem(key, write(value))
        writeDown()
        return true
      } catch {
        return false
      }
    },
  }
}

let isAsked = false

/** Left to itself the browser writes it seconds later, and a crash would cost what was chosen, planned or typed. */
function writeDown(): void {
  if (isAsked) return
  isAsked = true
  queueMicrotask(async () => {
    isAsked = false
    try {
      // Only then, for the client asks for a connection as soon as it is there, and not every window may have one.
      const { ipc } = await import('./ipc.ts')
      await ipc.client.window.flushStorage()
    } catch {
      // The page is going, and the browser writes it all the same.
    }
  })
}
