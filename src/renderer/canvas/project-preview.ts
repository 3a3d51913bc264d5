import type { Editor } from 'tldraw'
import { updateProjectPreview } from '../workspace/project-client.ts'

/** A small picture of the canvas that was closed last stands for its project. */
export async function updateCanvasProjectPreview(
  editor: Editor,
  projectId: string | undefined,
): Promise<void> {
  if (projectId === undefined) return
  try {
    const page = editor.getCurrentPageId()
    const shapes = [...editor.getCurrentPageShapeIds()]
    if (shapes.length === 0) return await updateProjectPreview(projectId, undefined)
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
