import { useEffect, useState } from 'react'
import { ipc } from './ipc.ts'

/**
 * Whatever opens without the user having asked for it waits for this: he may be in the middle of a word. The main process
 * knows, which hears what is typed in web pages and small windows, too.
 */
export async function typingPause(): Promise<void> {
  await ipc.client.window.typingPause()
}

/** True once what is about to open by itself may be there. */
export function useTypingPause(opens: boolean): boolean {
  const [isPaused, setPaused] = useState(false)
  useEffect(() => {
    if (!opens) return undefined
    const waiting = new AbortController()
    void typingPause().then(() => waiting.signal.aborted || setPaused(true))
    return () => {
      waiting.abort()
      setPaused(false)
    }
  }, [opens])
  return opens && isPaused
}
