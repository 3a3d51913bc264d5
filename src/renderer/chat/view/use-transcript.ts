import { startTransition, useEffect, useState } from 'react'
import type { ChatController, ChatSnapshot } from '../types.ts'

/**
 * The chat as its transcript draws it: a moment late when an agent writes fast, and never in the way of the message box.
 */
export function useTranscript({ getSnapshot, subscribe }: ChatController): ChatSnapshot {
  const [chat, setChat] = useState(getSnapshot)
  useEffect(() => {
    const follow = () => startTransition(() => setChat(getSnapshot()))
    follow()
    return subscribe(follow)
  }, [getSnapshot, subscribe])
  return chat
}
