import { errorMessage } from '../../../shared/error-message.ts'
import { toast } from '../../controls/toast.tsx'
import { saveProjectAsset } from '../../files/save-project-asset.ts'
import { getWorkspace } from '../../workspace/workspace-store.ts'
import { acceptFiles } from '../messages/attachments.ts'
import { storedFilePart } from '../messages/message-files.ts'
import type { FilePart } from '../messages/types.ts'
import type { ComposerDraft } from './composer-draft.ts'

/**
 * Adds files to a message. Each is copied into the project at once, so that the message has what the user chose, also
 * when the file is changed, moved or thrown away before it is sent.
 */
export function attachFiles(draft: ComposerDraft, chosen: readonly File[]): void {
  const { files, problem } = acceptFiles(chosen, draft.content.get().files.length)
  if (problem) toast.warning(problem)
  for (const file of files) {
    const name = file.name.trim() || 'Pasted file'
    draft.addFile(name, storeFile(file, name)).catch(error => {
      toast.error(`“${name}” could not be attached.`, { description: errorMessage(error, '') })
    })
  }
}

/** Copies a file into the open project. */
export async function storeFile(file: File, fileName: string): Promise<FilePart> {
  const projectId = getWorkspace()?.projectId
  if (projectId === undefined) throw new Error('Attachments require an active project workspace.')
  const { mimeType = 'application/octet-stream', sha256 } = await saveProjectAsset(file, projectId)
  return storedFilePart({ assetRef: sha256, fileName, mediaType: mimeType })
}

/** Files of the clipboard, unless they only picture the text beside them, as spreadsheets and word processors do. */
export function pastedFiles({ files, types }: DataTransfer): File[] {
  return types.includes('text/plain') && types.includes('text/html') ? [] : [...files]
}
