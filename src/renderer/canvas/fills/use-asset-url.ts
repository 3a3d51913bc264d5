import { useEffect, useState } from 'react'
import { type TLAssetId, useEditor } from 'tldraw'

/** Where the picture behind an asset can be read, once that is known. */
export function useAssetUrl(assetId: string | null | undefined): string | null {
  const editor = useEditor()
  const [resolved, setResolved] = useState<{ assetId: string; url: string | null }>()
  useEffect(() => {
    if (!assetId) return
    let isCurrent = true
    editor.resolveAssetUrl(assetId as TLAssetId, { screenScale: 1 }).then(
      url => isCurrent && setResolved({ assetId, url }),
      () => isCurrent && setResolved({ assetId, url: null }),
    )
    return () => {
      isCurrent = false
    }
  }, [assetId, editor])
  return assetId && resolved?.assetId === assetId ? resolved.url : null
}
