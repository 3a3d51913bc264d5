import type { ipc } from '../../base/ipc.ts'

/** What the chat asks of the main process. */
export type ChatClient = Pick<typeof ipc.client, 'agent' | 'conversations'>
