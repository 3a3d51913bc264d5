import { useMemo, useSyncExternalStore } from 'react'
import type { ChatController, ChatSnapshot } from '../messages/types.ts'

export type ChatControls = Omit<ChatSnapshot, 'messages'>

/** All of a chat but its transcript: the message box isn't drawn anew for every word that streams in. */
export function useChatControls(controller: ChatController): ChatControls {
  const getControls = useMemo(() => {
    let last = controller.getSnapshot()
    return () => {
      const next = controller.getSnapshot()
      const keys = Object.keys(next) as (keyof ChatSnapshot)[]
      if (keys.some(key => key !== 'messages' && next[key] !== last[key])) last = next
      return last
    }
  }, [controller])
  return useSyncExternalStore(controller.subscribe, getControls)
}
