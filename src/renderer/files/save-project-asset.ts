import { ipc } from '../base/ipc.ts'

const PASTED_IMAGE_EXTENSIONS: Record<string, string> = {
  'image/gif': 'gif',
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/svg+xml': 'svg',
  'image/webp': 'webp',
}

/** What a file is called that may come from the clipboard, without a name. */
export function assetFileName({ name, type }: Pick<File, 'name' | 'type'>): string {
  const extension = PASTED_IMAGE_EXTENSIONS[type]
  return name.trim() || (extension ? `pasted-image.${extension}` : 'pasted-file')
}

/** Stores a file that the user chose, dropped or pasted. `mimeType`: what the system takes it for. */
export async function saveProjectAsset(
  file: File,
  projectId: string,
  { mimeType }: { mimeType?: string } = {},
) {
  return ipc.client.canvasStorage.saveProjectAssetFile({
    fileName: assetFileName(file),
    ...(mimeType && { mimeType }),
    projectId,
    ...(await contentOf(file, projectId)),
  })
}

/** Files come from where they lie on the disk. A pasted screenshot lies nowhere, so its bytes are sent. */
async function contentOf(
  file: File,
  projectId: string,
): Promise<{ data: string } | { selectionToken: string }> {
  const files = window.workspaceFiles
  if (files.getPathForFile(file)) return { selectionToken: await files.stageForProjectAsset(file, projectId) }
  return { data: await readBase64(file) }
}

export function readBase64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''))
    reader.onerror = () => reject(new Error('Unable to access the selected media file.'))
    reader.readAsDataURL(file)
  })
}
