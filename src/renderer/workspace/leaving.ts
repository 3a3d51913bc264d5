import { ipc } from '../base/ipc.ts'
import { saveOpenEditors } from './editor-requests.ts'
import { isWorkspaceUnsaved, workspaceSavedOrLate } from './workspace-saving.ts'

/** A chat belongs to no editor, and ends with its project. */
export interface KeptChat {
  /** The disk has refused something that stands only here now. */
  hasFailed: () => boolean
  /** Something isn't stored yet. */
  isUnsaved: () => boolean
  /** Saves what it can, and waits for it. */
  save: () => Promise<unknown>
}

const chats = new Set<KeptChat>()

/** Until the answered function is called, nobody leaves without an answer whether the chat is saved. */
export function holdChat(chat: KeptChat): () => void {
  chats.add(chat)
  return () => void chats.delete(chat)
}

const holds = (isOverdue: boolean) =>
  [...chats].some(chat => chat.hasFailed() || (isOverdue && chat.isUnsaved()))

/** Everything that is open writes what it can. False where that takes too long. */
const saveAll = () => saveOpenEditors([...chats].map(({ save }) => save))

/**
 * The second time that everybody is asked whether the page may go. All has just been saved, and what has been changed
 * since leaves with the page: only who can't save stands in the way.
 */
export class LastLeaveQuestion extends Event {
  constructor(
    /** A save that hasn't ended by now counts as one that has failed. */
    readonly isOverdue: boolean,
  ) {
    super('beforeunload', { cancelable: true })
  }
}

/** Whoever keeps the page from going is given the time to save. It goes by itself then, and else the user is asked. */
export function saveBeforeLeaving(): () => void {
  const follow = (event: BeforeUnloadEvent) => {
    if (!event.isTrusted) return
    // Whether the disk takes the last change shows only when it is tried.
    if (isWorkspaceUnsaved() || [...chats].some(chat => chat.isUnsaved())) event.preventDefault()
    // By then everybody has said whether it may go.
    setTimeout(async () => {
      if (!event.defaultPrevented) return
      // A table that is saved may give its file another name, and that changes its Task: each waits for the one before.
      const isOverdue = !((await saveAll()) && (await saveAll()) && (await workspaceSavedOrLate()))
      const isLate = isOverdue && isWorkspaceUnsaved()
      const canGo = window.dispatchEvent(new LastLeaveQuestion(isOverdue)) && !holds(isOverdue) && !isLate
      await ipc.client.window.hasSaved({ canGo })
    })
  }
  window.addEventListener('beforeunload', follow)
  return () => window.removeEventListener('beforeunload', follow)
}

/** Before the project is left: true where a chat can't be saved and the user rather stays. */
export async function isHeldByChat(): Promise<boolean> {
  const isOverdue = !(await saveAll())
  return holds(isOverdue) && !(await ipc.client.window.leavesUnsaved())
}
