import { useStoreValue, ValueStore } from '../base/value-store.ts'
import type { AgentTaskChat } from './agent-task-chat.ts'

/** The chats of Tasks that are awake and can be written in, for whoever writes in one without showing its Task. */
const taskChats = new ValueStore<ReadonlyMap<string, AgentTaskChat>>(new Map())

export function offerTaskChat(tabId: string, chat: AgentTaskChat): () => void {
  taskChats.set(new Map(taskChats.get()).set(tabId, chat))
  return () => {
    if (taskChats.get().get(tabId) !== chat) return
    const others = new Map(taskChats.get())
    others.delete(tabId)
    taskChats.set(others)
  }
}

/** Undefined while its Task sleeps, and nothing can be going on in it. */
export const taskChatOf = (tabId: string): AgentTaskChat | undefined => taskChats.get().get(tabId)

/** Throws the signal's reason when it aborts. */
export function waitForTaskChat(tabId: string, signal: AbortSignal): Promise<AgentTaskChat> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const check = () => {
      const chat = taskChats.get().get(tabId)
      if (!chat) return
      end()
      resolve(chat)
    }
    const cancel = () => {
      end()
      reject(signal.reason)
    }
    const unsubscribe = taskChats.subscribe(check)
    signal.addEventListener('abort', cancel)
    const end = () => {
      unsubscribe()
      signal.removeEventListener('abort', cancel)
    }
    check()
  })
}

export function useTaskChat(tabId: string | undefined): AgentTaskChat | undefined {
  return useStoreValue(taskChats, chats => (tabId === undefined ? undefined : chats.get(tabId)))
}
