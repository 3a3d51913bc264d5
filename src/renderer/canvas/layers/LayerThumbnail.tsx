import { ShapesIcon } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { type TLShape, useEditor, useValue } from 'tldraw'
import { useCanvasTask } from '../canvas-task.tsx'
import { isCanvasInteractionBusy } from '../interaction.ts'
import { paletteOf } from '../style/editor-palette.ts'
import {
  isSameRevision,
  type LayerRevision,
  layerRevision,
  requestLayerThumbnail,
} from './layer-thumbnails.ts'

/** What a shape looks like, or what is written in a text. Only rows in view are drawn at all. */
export function LayerThumbnail({ shape, text }: { shape: TLShape; text: string | undefined }) {
  const editor = useEditor()
  const { active } = useCanvasTask()
  const { id } = shape
  const last = useRef<LayerRevision>([])
  const revision = useValue('layer revision', () => {
    // No pictures are made of something that is being dragged.
    if (isCanvasInteractionBusy(editor) && last.current.length > 0) return last.current
    const now = layerRevision(editor, id)
    if (!isSameRevision(last.current, now)) last.current = now
    return last.current
  }, [editor, id])
  // The picture has it, too, and rarely the shape of its box.
  const background = useValue('ground', () => paletteOf(editor).background, [editor])
  const [url, setUrl] = useState<string>()
  const isWritten = shape.type === 'text' && Boolean(text?.trim())
  useEffect(() => {
    if (!active || isWritten || revision.length === 0) return
    return requestLayerThumbnail(editor, id, revision, setUrl)
  }, [active, editor, id, isWritten, revision])

  if (isWritten)
    return <span className="canvas-layers__thumbnail canvas-layers__thumbnail--text">{text}</span>
  return (
    <span className="canvas-layers__thumbnail" style={{ background }}>
      {url ? (
        <img alt="" draggable={false} src={url} />
      ) : (
        <ShapesIcon aria-hidden size={14} strokeWidth={1.5} />
      )}
    </span>
  )
}
