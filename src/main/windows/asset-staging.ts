import { z } from 'zod'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { UserError } from '../base/user-error.ts'
import { stageDroppedFiles, stageMediaFile } from '../files/staged-files.ts'
import { IPC_CONTEXT } from './ipc-context.ts'
import { answerRequest } from './window-messages.ts'

const mainWindow = () => IPC_CONTEXT.mainWindow
const text = z.string().min(1)

const refuse = (messages: { sender: string; payload: string }) => (reason: 'sender' | 'payload') => {
  throw new UserError(messages[reason])
}

/** Takes the files that the user chose or dropped in the main window. */
export function installAssetStaging(): void {
  answerRequest(
    IPC_CHANNELS.PROJECT_ASSET_STAGE_RENDERER_FILE,
    {
      from: mainWindow,
      payload: z.object({ filePath: text, projectId: text }),
      refuse: refuse({
        payload: 'Invalid selected media file.',
        sender: 'Only the workspace window can stage project assets.',
      }),
    },
    ({ filePath, projectId }) => stageMediaFile(filePath, projectId),
  )
  answerRequest(
    IPC_CHANNELS.PROJECT_ASSET_STAGE_RENDERER_FILES,
    {
      from: mainWindow,
      // An empty name or path is refused file by file, with a message of its own.
      payload: z.object({
        files: z.array(z.object({ fileName: z.string(), filePath: z.string() })),
        projectId: text,
      }),
      refuse: refuse({
        payload: 'Invalid dropped files.',
        sender: 'Only the workspace window can import dropped files.',
      }),
    },
    ({ files, projectId }) => stageDroppedFiles(files, projectId),
  )
}
