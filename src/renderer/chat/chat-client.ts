import type { ipc } from '../shell/index.ts'

/** What the chat asks of the main process. */
export type ChatClient = Pick<typeof ipc.client, 'agent' | 'conversations'>
