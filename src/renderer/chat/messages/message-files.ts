import type { MessageArtifact } from '../../../shared/conversation.ts'
import type { FilePart } from './types.ts'

interface StoredFile {
  assetRef: string
  fileName: string
  mediaType: string
}

/** Where the page finds a stored file's content. */
export function assetPreviewUrl({ assetRef, fileName }: Pick<StoredFile, 'assetRef' | 'fileName'>): string {
  return `corvana-asset://preview/${encodeURIComponent(assetRef)}/${encodeURIComponent(fileName)}`
}

export function storedFilePart(file: StoredFile): FilePart {
  return { ...file, type: 'file', filename: file.fileName, url: assetPreviewUrl(file) }
}

export function artifactToFilePart(artifact: MessageArtifact): FilePart {
  return { ...artifact, ...storedFilePart(artifact) }
}
