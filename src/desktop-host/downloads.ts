import { copyFile, mkdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import type { DevToolsPipe } from './devtools-pipe.ts'
import { dialog } from './dialog.ts'

type Answer = Promise<{ canceled: boolean; filePath: string }>

const asked = new Map<string, Answer>()
let listening = false

/** A page of this group hands over a file. As on Electron, its user is asked where to put it. */
export async function receiveDownloads(
  pipe: DevToolsPipe,
  browserContextId: string,
  folder: string,
): Promise<void> {
  await mkdir(folder, { recursive: true })
  const named = { behavior: 'allowAndName', downloadPath: folder, eventsEnabled: true }
  await pipe.root.send('Browser.setDownloadBehavior', { browserContextId, ...named })
  if (listening) return
  listening = true
  pipe.root.on('Browser.downloadWillBegin', ({ guid, suggestedFilename }) => {
    const ask = dialog.showSaveDialog as (options: { defaultPath: string }) => Answer
    asked.set(guid, ask({ defaultPath: suggestedFilename }))
  })
  pipe.root.on('Browser.downloadProgress', async ({ guid, state }) => {
    const answer = state === 'inProgress' ? undefined : asked.get(guid)
    if (!answer) return
    asked.delete(guid)
    const file = path.join(folder, guid)
    try {
      const { canceled, filePath } = await answer
      if (state === 'completed' && !canceled && filePath) await move(file, filePath)
    } catch (error) {
      dialog.showErrorBox('The file could not be saved', String(error))
    } finally {
      await rm(file, { force: true })
    }
  })
}

/** The chosen folder may lie on another disk. */
async function move(file: string, target: string): Promise<void> {
  await rename(file, target).catch(() => copyFile(file, target))
}
