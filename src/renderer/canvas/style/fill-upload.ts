/*
 * Checks a file twice, by its declared type and then by the kind of asset made from it, and
 * reaches `createAssets` only when both say image.
 */
import type { Editor, TLAsset } from 'tldraw'
import type { FillProps } from '../../../shared/canvas/fill-model.ts'

const NOT_AN_IMAGE = 'Please select a valid image file.'

/** Keeps a picture with the canvas. Answers what fills a shape with it. */
export async function uploadFillImage(editor: Editor, file: File): Promise<FillProps> {
  if (!file.type.startsWith('image/')) throw new Error(NOT_AN_IMAGE)
  let asset: TLAsset | undefined
  try {
    asset = await editor.getAssetForExternalContent({ file, type: 'file' })
  } catch (error) {
    console.warn('A picture could not be taken into a canvas.', error)
    // The empty message leaves the wording to whoever shows the error; the cause keeps the
    // original.
    throw new Error('', { cause: error })
  }
  if (asset?.type !== 'image') throw new Error(NOT_AN_IMAGE)
  editor.createAssets([asset])
  return { assetId: asset.id, fill: 'solid', fillType: 'image' }
}
