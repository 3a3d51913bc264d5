import type {
  AgentConversation,
  ConversationBaseRevision,
  SavedConversation,
} from '../../shared/conversation.ts'
import { ipc } from '../base/ipc.ts'

export type Revised = Pick<SavedConversation, 'revision' | 'revisionWriterId'>

/** Older conversations have no revision yet: there is nothing to name then. */
export function baseRevisionOf({
  revision,
  revisionWriterId: writerId,
}: Revised): ConversationBaseRevision | undefined {
  if (revision === undefined) return undefined
  return writerId === undefined ? { revision } : { revision, writerId }
}

export interface NextRevision {
  projectPath: string
  /** The conversation as the writer knows it to be stored. The store refuses to undo what somebody else has written since. */
  base: Revised | undefined
  /** Tells one writer from another. */
  writerId: string
  /** The highest revision that this writer has sent so far. It may not be stored yet. */
  sent?: number
}

/** Stores a conversation in the revision that follows the one it is based on. */
export function saveInNextRevision(
  conversation: Omit<AgentConversation, 'revision' | 'revisionWriterId' | 'updatedAt'>,
  { base = {}, projectPath, sent = 0, writerId }: NextRevision,
  client = ipc.client.conversations,
): Promise<SavedConversation> {
  return client.save({
    baseRevision: baseRevisionOf(base),
    conversation: {
      ...conversation,
      revision: Math.max(base.revision ?? 0, sent) + 1,
      revisionWriterId: writerId,
      updatedAt: new Date().toISOString(),
    },
    projectPath,
  })
}

/** For a single change by somebody who doesn't keep the conversation open. */
export const oneTimeWriter = (name: string): string => `${name}-${crypto.randomUUID()}`
