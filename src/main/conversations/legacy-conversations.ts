import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import type { AgentConversation } from '../../shared/conversation.ts'
import { UserError } from '../base/user-error.ts'
import { writeProjectRecord } from '../project/project-directory.ts'
import { conversationFilePath, readConversationFile, withConversationFileLock } from './conversation-files.ts'
import { isSameConversation } from './conversation-revision.ts'

/**
 * Gives a conversation of an older version an id of today, and its old file's place up. Run again after a crash it
 * finds its own copy and goes on. Undefined when the file is no such conversation any more.
 */
export async function migrateLegacyConversation(
  workspacePath: string,
  legacyFile: string,
  claim: (conversation: AgentConversation) => Promise<void>,
  release: (conversationId: string) => Promise<void>,
): Promise<AgentConversation | undefined> {
  const stored = await readConversationFile(legacyFile)
  if (stored.kind !== 'legacy') return undefined
  const legacy = stored.conversation
  const conversation = await withFreeId(workspacePath, legacy)
  await claim(conversation)
  const filePath = await conversationFilePath(workspacePath, conversation.id)
  await withConversationFileLock(filePath, async () => {
    const present = await readConversationFile(filePath)
    if (present.kind === 'missing') return writeProjectRecord(workspacePath, filePath, conversation)
    if (present.kind !== 'current' || !isSameConversation(present.conversation, conversation, 'id')) {
      throw new UserError('Legacy conversation migration target is occupied.')
    }
  })
  await rm(legacyFile, { force: true })
  await release(legacy.id)
  return conversation
}

/** The conversation under the first id that is free, or that already holds it. */
async function withFreeId(workspacePath: string, legacy: AgentConversation): Promise<AgentConversation> {
  let source = legacy.id
  for (let attempt = 1; ; attempt++) {
    const conversation = { ...legacy, id: `legacy-${createHash('sha256').update(source).digest('hex')}` }
    const present = await readConversationFile(await conversationFilePath(workspacePath, conversation.id))
    if (present.kind === 'missing') return conversation
    if (present.kind === 'current' && isSameConversation(present.conversation, conversation, 'id')) {
      return conversation
    }
    source = [legacy.id, JSON.stringify(legacy), String(attempt)].join('\0')
  }
}
