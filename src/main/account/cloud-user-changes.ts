type Listener = (userId: string | undefined) => void

const listeners = new Set<Listener>()

/** Calls that were made for one user must not go on for another. */
export function onCloudUserChanged(listener: Listener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function notifyCloudUserChanged(userId: string | undefined): void {
  for (const listener of [...listeners]) listener(userId)
}
