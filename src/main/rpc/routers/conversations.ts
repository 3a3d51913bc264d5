/*
 * Lists, reads, saves and removes a project's conversations through one `ConversationStore`, made
 * by the first call that needs it and shared from then on. Project services reach the same store
 * through the recovery hook that is set here on loading. Saving has an extra step around it, which
 * turns refused input into the store's own kind of save failure.
 */
import { ORPCError, ValidationError } from '@orpc/server'
import { app } from 'electron'
import { z } from 'zod'
import {
  CONVERSATION_REF_SCHEMA,
  CONVERSATION_REMOVE_SCHEMA,
  CONVERSATION_SAVE_SCHEMA,
  type SavedConversation,
} from '../../../shared/conversation.ts'
import { userDataPath } from '../../base/app-paths.ts'
import { ConversationStore } from '../../conversations/conversation-store.ts'
import { projectServices } from '../../project/project-services.ts'
import { projectStore } from '../../project/project-store.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'
import { askInPause } from '../../windows/typing-pause.ts'

async function askWhetherMoved({ from, to }: { from: string; to: string }): Promise<boolean> {
  // Just the first button, index 0, means yes. Enter and Escape both give 1, so a hasty answer
  // leaves the chats waiting.
  const response = await askInPause(undefined, {
    buttons: ['Moved here', 'Another copy'],
    cancelId: 1,
    defaultId: 1,
    detail: `Chats from “${from}” still wait to be saved. The same project is in “${to}”. If that is another copy, they go on waiting for their own folder.`,
    message: 'Was the project’s folder moved here?',
    type: 'question',
  })
  return response === 0
}

let current: ConversationStore | undefined

/** Made on first use: start-up has named the folders by then. */
function conversationStore(): ConversationStore {
  current ??= new ConversationStore({
    appVersion: app.getVersion(),
    askWhetherMoved,
    logFile: userDataPath('logs', 'conversation-save.ndjson'),
    projects: projectStore(),
    // Conversations that could not be saved in their project wait here.
    recoveryFolder: userDataPath('conversation-recovery'),
    // Looked up at each request, so a function assigned to `projectServices` later is still the
    // one that runs.
    releaseAgentSessions: request => projectServices.releaseAgentSessions(request),
  })
  return current
}

// The arrow puts off making the store until a recovery is asked for; loading this module must not
// need the app's paths.
projectServices.recoverConversations = projectPath => conversationStore().recover(projectPath)

/** Runs before the input is checked, because the chat explains a refused conversation like any other failed save. */
const explainRefusedInput = rpcProcedureBuilder.middleware(async ({ next }) => {
  try {
    // Covers both the input check and the handler, since `save` adds this middleware ahead of its
    // schema.
    return await next()
  } catch (error) {
    if (error instanceof ORPCError && error.cause instanceof ValidationError) {
      // `refuseSave` resolves to the error to throw. Without `await` the caller would be thrown a
      // promise.
      throw await conversationStore().refuseSave(error.cause.issues)
    }
    throw error
  }
})

/** The saved conversations of a project, archived ones included. */
export const conversationsRouter = {
  list: rpcProcedureBuilder
    .input(z.object({ projectPath: z.string().min(1) }))
    .handler(({ input }) => conversationStore().list(input.projectPath)),
  summaries: rpcProcedureBuilder
    .input(z.object({ projectPath: z.string().min(1) }))
    .handler(({ input }) => conversationStore().summaries(input.projectPath)),
  read: rpcProcedureBuilder
    .input(CONVERSATION_REF_SCHEMA)
    .handler(({ input }) => conversationStore().read(input)),
  save: rpcProcedureBuilder
    .use(explainRefusedInput)
    .input(CONVERSATION_SAVE_SCHEMA)
    .handler(async ({ input }): Promise<SavedConversation> => {
      // The messages stay out of the answer, so a long chat doesn't cross to the page again with
      // each save.
      const { messages: _, ...saved } = await conversationStore().save(input)
      return saved
    }),
  remove: rpcProcedureBuilder
    .input(CONVERSATION_REF_SCHEMA)
    .handler(({ input }) => conversationStore().remove(input)),
  removeArchived: rpcProcedureBuilder
    .input(CONVERSATION_REMOVE_SCHEMA)
    .handler(({ input }) => conversationStore().removeArchived(input)),
}
