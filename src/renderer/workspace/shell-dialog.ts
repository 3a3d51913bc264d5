import { useSyncExternalStore } from 'react'

/** One message that the user has to take note of, over everything else in the main window. */
export interface ShellMessage {
  title: string
  description: string
}

let message: ShellMessage | undefined
const subscribers = new Set<() => void>()

export function showShellMessage(next: ShellMessage | undefined): void {
  message = next
  for (const subscriber of subscribers) subscriber()
}

function subscribe(subscriber: () => void): () => void {
  subscribers.add(subscriber)
  return () => subscribers.delete(subscriber)
}

export function useShellMessage(): ShellMessage | undefined {
  return useSyncExternalStore(subscribe, () => message)
}
