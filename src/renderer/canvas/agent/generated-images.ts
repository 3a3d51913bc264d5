import {
  AssetRecordType,
  createShapeId,
  type Editor,
  getAssetInfo,
  type TLImageAsset,
  type TLImageShape,
} from 'tldraw'
import type { MessageArtifact } from '../../../shared/conversation.ts'
import { findConversationArtifact } from '../../../shared/conversation-artifact.ts'
import { resolveMediaUrl } from '../../surface/media-url.tsx'
import { centerCameraOnBounds, placeInsertedContent } from '../placement.ts'
import type { CanvasToolContext } from './canvas-agent.ts'

/** Pictures that agents have made, on their way onto a canvas. */

const ASSET_PREFIX = 'asset:'
const GENERATED_IMAGE_MAX_SIDE = 960

/** What each open canvas was offered, the newest last: conversations may speak of it that know nothing of each other. */
const registries = new WeakMap<Editor, Map<string, MessageArtifact>>()

function registerGeneratedArtifact(editor: Editor, artifact: MessageArtifact): void {
  const artifacts = registries.get(editor) ?? new Map<string, MessageArtifact>()
  registries.set(editor, artifacts)
  artifacts.delete(artifact.assetRef)
  artifacts.set(artifact.assetRef, artifact)
}

/** Looks among what the canvas was offered, too. */
export function resolveGeneratedArtifact(
  editor: Editor,
  reference: string,
  conversationArtifacts: readonly MessageArtifact[],
): MessageArtifact | undefined {
  return (
    findConversationArtifact(reference, conversationArtifacts) ??
    findConversationArtifact(reference, [...(registries.get(editor)?.values() ?? [])])
  )
}

/** Images are only ever scaled down. */
export function fitGeneratedImageSize({ h, w }: { h: number; w: number }) {
  const factor = Math.min(1, GENERATED_IMAGE_MAX_SIDE / Math.max(h, w))
  return { h: h * factor, w: w * factor }
}

/** Undefined for what is no picture. One that is there already is selected. */
export async function insertArtifactIntoCanvas(
  context: CanvasToolContext,
  artifact: MessageArtifact,
): Promise<TLImageShape | undefined> {
  const { edit, editor, signal } = context
  registerGeneratedArtifact(editor, artifact)
  if (artifact.kind !== 'image') return undefined
  const assetId = AssetRecordType.createId(artifact.assetRef)
  const findShown = () =>
    editor
      .getCurrentPageShapes()
      .find((shape): shape is TLImageShape => shape.type === 'image' && shape.props.assetId === assetId)

  const asset = findShown() ? undefined : await loadGeneratedImageAsset(context, artifact)
  signal.throwIfAborted()
  return edit(() => {
    const shown = findShown()
    if (shown) {
      editor.select(shown.id)
      return shown
    }
    if (!asset) throw new Error('The image was deleted from the canvas meanwhile. Insert it again.')
    const size = fitGeneratedImageSize(asset.props)
    const { pageBounds, ...place } = placeInsertedContent(editor, size)
    const id = createShapeId()
    if (!editor.getAsset(assetId)) editor.createAssets([asset])
    editor.createShape({ ...place, id, props: { ...size, assetId }, type: 'image' })
    editor.select(id)
    centerCameraOnBounds(editor, pageBounds)
    return editor.getShape<TLImageShape>(id)
  })
}

async function loadGeneratedImageAsset(
  { editor, projectId, signal }: CanvasToolContext,
  { assetRef, fileName, mediaType, size }: MessageArtifact,
): Promise<TLImageAsset> {
  const id = AssetRecordType.createId(assetRef)
  const known = editor.getAsset(id)
  if (known?.type === 'image') return known
  const src = `${ASSET_PREFIX}${assetRef}`
  const response = await fetch(await resolveMediaUrl(src, projectId), { signal })
  if (!response.ok) throw new Error(`Unable to load generated image (${response.status}).`)
  const file = new File([await response.blob()], fileName, { type: mediaType })
  const asset = await getAssetInfo(editor, file, id)
  if (asset?.type !== 'image') throw new Error(`Unsupported generated image type: ${mediaType}`)
  return { ...asset, props: { ...asset.props, fileSize: size, mimeType: mediaType, name: fileName, src } }
}
