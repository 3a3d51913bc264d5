import { useMemo } from 'react'
import { useStoreValue } from '../../base/value-store.ts'
import type { ChatController, ChatSnapshot } from '../messages/types.ts'

export type ChatControls = Omit<ChatSnapshot, 'messages'>

/** All of a chat but its transcript: the message box isn't drawn anew for every word that streams in. */
export function useChatControls(controller: ChatController): ChatControls {
  const select = useMemo(() => {
    let last = controller.snapshot.get()
    return (next: ChatSnapshot) => {
      const keys = Object.keys(next) as (keyof ChatSnapshot)[]
      if (keys.some(key => key !== 'messages' && next[key] !== last[key])) last = next
      return last
    }
  }, [controller])
  return useStoreValue(controller.snapshot, select)
}
