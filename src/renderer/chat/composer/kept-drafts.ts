import { QuietTimer } from '../messages/quiet-timer.ts'
import { readUnsent, writeUnsent } from '../messages/unsent.ts'
import { ComposerDraft, type KeptDraft } from './composer-draft.ts'

/** Between the words rather than while they are typed; but nobody loses more than a second of typing. */
const SAVE_TIMES = { quietMs: 300, longestMs: 900 }

const drafts = new Map<string, ComposerDraft>()
const timers: QuietTimer[] = []

/** One for all chats that a scheduled task has, and for the page that shows it: a run may begin another one meanwhile. */
export const draftPlaceOfSchedule = (taskId: string) => `scheduled:${taskId}`

/** The one draft of a conversation, or of another place to write at. It outlives its message box, and the page. */
export function draftOf(place: string): ComposerDraft {
  const known = drafts.get(place)
  if (known) return known
  const key = `draft:${place}`
  const draft = new ComposerDraft(readUnsent<KeptDraft>(key))
  const timer = new QuietTimer(() => writeUnsent(key, draft.toKeep()), SAVE_TIMES)
  draft.content.subscribe(() => {
    timer.touch()
    // It was sent: a crash from here on must not bring it back beside the message.
    if (draft.toKeep() === undefined) timer.finish()
  })
  // One listener does for all, however many chats there have been.
  if (timers.length === 0)
    window.addEventListener('pagehide', () => {
      for (const timer of timers) timer.finish()
    })
  timers.push(timer)
  drafts.set(place, draft)
  return draft
}
