import type { Editor } from 'tldraw'
import { updateProjectPreview } from '../workspace/project-client.ts'

/** Drawing more than these would hold the page up for longer than a key may take. */
const MAX_SHAPES = 1000

/** A small picture of the canvas that was looked at last stands for its project. */
export async function updateCanvasProjectPreview(
  editor: Editor,
  projectId: string | undefined,
): Promise<void> {
  // It may have been closed meanwhile.
  if (projectId === undefined || !editor.getContainer().isConnected) return
  try {
    const page = editor.getCurrentPageId()
    const shapes = [...editor.getCurrentPageShapeIds()]
    if (shapes.length === 0) return await updateProjectPreview(projectId, undefined)
    if (shapes.length > MAX_SHAPES) return
    const { url } = await editor.toImageDataUrl(shapes, {
      background: true,
      format: 'webp',
      padding: 48,
      pixelRatio: 1,
      scale: 0.25,
    })
    const now = editor.getCurrentPageShapeIds()
    const isSame =
      page === editor.getCurrentPageId() && now.size === shapes.length && shapes.every(id => now.has(id))
    if (isSame) await updateProjectPreview(projectId, url)
  } catch (error) {
    console.warn('Failed to generate canvas project preview.', error)
  }
}
