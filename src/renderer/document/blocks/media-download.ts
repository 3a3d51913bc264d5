import { errorMessage } from '../../../shared/error-message.ts'
import { ipc } from '../../base/ipc.ts'
import { toast } from '../../controls/toast.tsx'
import type { DocumentEditor } from '../document-schema.ts'
import { findMedia } from './media-address.ts'

/** What lies on the web is left to the browser. */
export const canDownload = (url: string): boolean => url !== '' && !/^https?:/i.test(url)

/** Saves a file of the project where the user wants it. */
export async function downloadMedia(
  editor: DocumentEditor,
  { kind, name, url }: { kind: string; name: string; url: string },
): Promise<void> {
  try {
    const fileUrl = await findMedia(editor, url)
    await ipc.client.workspace.saveWorkspacePreviewFile({ fileUrl, suggestedName: name || kind })
  } catch (error) {
    console.warn('A file of a document could not be saved.', error)
    toast.error(`The ${kind} could not be downloaded.`, { description: errorMessage(error, '') })
  }
}
