/*
 * Converts between stored files, the file parts of messages and the artifacts of agents. A part
 * carries its asset ref and a preview URL derived from it, and artifacts can be read back out of
 * the messages.
 */
import type { MessageArtifact } from '../../../shared/conversation.ts'
import { isArtifactFilePart } from './message-parts.ts'
import type { ChatMessage, FilePart } from './types.ts'

interface StoredFile {
  assetRef: string
  fileName: string
  mediaType: string
}

/** Where the page finds a stored file's content. */
export function assetPreviewUrl({ assetRef, fileName }: Pick<StoredFile, 'assetRef' | 'fileName'>): string {
  // Both names are encoded, so a slash or question mark in them can't change the URL's structure.
  return `corvana-asset://preview/${encodeURIComponent(assetRef)}/${encodeURIComponent(fileName)}`
}

export function storedFilePart(file: StoredFile): FilePart {
  return { ...file, type: 'file', filename: file.fileName, url: assetPreviewUrl(file) }
}

/**
 * The artifact's `kind` has to come along: by it alone isArtifactFilePart tells the part from an
 * attachment.
 */
export function artifactToFilePart(artifact: MessageArtifact): FilePart {
  return { ...artifact, ...storedFilePart(artifact) }
}

export function artifactOf({
  assetRef,
  fileName,
  id,
  kind,
  mediaType,
  prompt,
  size,
}: FilePart): MessageArtifact {
  // The assertions check nothing at run time; the part must carry these fields already.
  return {
    assetRef: assetRef!,
    fileName: fileName!,
    id: id!,
    kind: kind!,
    mediaType,
    size: size!,
    ...(prompt !== undefined && { prompt }),
  }
}

/** What agents made in a conversation, the oldest first. */
export function artifactsOf(messages: readonly ChatMessage[]): MessageArtifact[] {
  return messages.flatMap(({ parts }) => parts.filter(isArtifactFilePart).map(artifactOf))
}
