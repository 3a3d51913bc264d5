import { useEffect, useState } from 'react'
import { type TLAssetId, useEditor, useValue } from 'tldraw'

/** Where the picture behind an asset can be read, once that is known. */
export function useAssetUrl(assetId: string | null | undefined): string | null {
  const editor = useEditor()
  const [resolved, setResolved] = useState<{ source: string; url: string | null }>()
  // A picture that was just pasted is still on its way into the project.
  const source = useValue(
    'source',
    () => (assetId ? editor.getAsset(assetId as TLAssetId)?.props.src : undefined),
    [assetId, editor],
  )
  useEffect(() => {
    if (!assetId || !source) return
    let isCurrent = true
    const show = (url: string | null) => isCurrent && setResolved({ source, url })
    editor.resolveAssetUrl(assetId as TLAssetId, { screenScale: 1 }).then(show, () => show(null))
    return () => {
      isCurrent = false
    }
  }, [assetId, editor, source])
  return source && resolved?.source === source ? resolved.url : null
}
