import type { MessageArtifact } from './conversation.ts'

/** The file that an agent means by "latest", by an asset reference, or by the id that it was told. */
export function findConversationArtifact(
  reference: string,
  artifacts: readonly MessageArtifact[],
): MessageArtifact | undefined {
  if (reference === 'latest') return artifacts.at(-1)
  const assetRef = reference.replace(/^asset:/, '')
  return artifacts.find(artifact => artifact.assetRef === assetRef || artifact.id === reference)
}
