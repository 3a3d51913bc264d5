/*
 * Adds the pictures used as fills of shapes and frames to copied content that holds only its own
 * assets.
 */
import type { Editor, TLAsset, TLAssetId, TLContent, TLShape } from 'tldraw'
import { resolveShapeFill } from '../../../shared/canvas/fill-model.ts'
import { frameFillSpec } from '../../../shared/canvas/shape-style.ts'

function fillImageOf(shape: TLShape): string | null {
  if (shape.type === 'geo') return resolveShapeFill(shape.props).imageAssetId
  return shape.type === 'frame' ? frameFillSpec(shape).imageAssetId : null
}

/** The kit copies the pictures that lie on a canvas. Those that fill a shape have to come along, too. */
export async function withFillImages({
  content,
  editor,
}: {
  content: TLContent
  editor: Editor
}): Promise<TLContent | undefined> {
  const copied = new Set<string>(content.assets.map(({ id }) => id))
  // The set keeps a picture that fills several shapes from being added twice, and those already
  // copied are skipped.
  const missing = new Set(content.shapes.map(fillImageOf).filter(id => id !== null && !copied.has(id)))
  const assets = [...missing]
    .map(id => editor.getAsset(id as TLAssetId))
    .filter((asset): asset is TLAsset => asset !== undefined)
  if (assets.length === 0) return undefined
  // Only the added assets are resolved here. Those already in the content are passed on as they
  // came.
  const readable = await editor.resolveAssetsInContent({ ...content, assets })
  return { ...content, assets: [...content.assets, ...(readable?.assets ?? [])] }
}
