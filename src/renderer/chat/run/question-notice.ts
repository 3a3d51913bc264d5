import { toast } from '../../controls/toast.tsx'

interface Question {
  requestId: string
  serverName: string
  /** Leads the user to its conversation. */
  show: () => void
}

/** By conversation: what its agent asks, and whether the user has it before him. */
const waiting = new Map<string, Question>()
const shown = new Set<string>()
/** The request that the user has last gone to by its notice. */
let soughtOut: string | undefined

/** What the agent of a conversation waits for, if it does. */
export function noteQuestion(conversationId: string, question: Question | undefined): void {
  if (waiting.get(conversationId)?.requestId === question?.requestId) return
  if (question) waiting.set(conversationId, question)
  else waiting.delete(conversationId)
  // In a chat that is in front it shows in a moment.
  setTimeout(() => tell(conversationId))
}

/** The user has the question before him until the answered function is called. */
export function noteShownQuestion(conversationId: string): () => void {
  shown.add(conversationId)
  tell(conversationId)
  return () => {
    shown.delete(conversationId)
    tell(conversationId)
  }
}

/** Whether the question was asked for, and didn't come by itself. */
export const isSoughtOut = (requestId: string): boolean => soughtOut === requestId

/** In the sidebar an agent that waits looks as if it was at work, and it waits for as long as nobody answers. */
function tell(conversationId: string): void {
  const id = `question:${conversationId}`
  const question = waiting.get(conversationId)
  if (!question || shown.has(conversationId)) {
    toast.dismiss(id)
    return
  }
  toast.info(`${question.serverName} needs your confirmation in the conversation.`, {
    action: {
      label: 'Show',
      onClick: () => {
        soughtOut = question.requestId
        question.show()
      },
    },
    cancel: { label: 'Later', onClick: () => undefined },
    duration: Number.POSITIVE_INFINITY,
    id,
  })
}
