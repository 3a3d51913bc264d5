/*
 * Shows an attachment's picture once its address is known, and the fallback until then. Data and
 * web addresses are used directly; others are resolved in an effect, and the answer is kept
 * together with the `url` it belongs to.
 */
import { type ReactNode, useEffect, useState } from 'react'
import type { AttachmentItem } from '../../../shared/multi-table/index.ts'
import { useMediaUrlResolver, useResolveFileUrl } from '../../surface/media-url.tsx'

export interface AttachmentImageProps {
  alt: string
  attachment: Pick<AttachmentItem, 'url'>
  className?: string
  /** Stands in while there is no picture, and when it can't be had. */
  fallback?: ReactNode
  height?: number
  width?: number
}

/** The picture behind an attachment, wherever its address leads from here. */
export function AttachmentImage({ attachment: { url }, fallback = null, ...image }: AttachmentImageProps) {
  const resolveInDocument = useResolveFileUrl()
  const resolveMedia = useMediaUrlResolver()
  const resolve = resolveInDocument ?? resolveMedia
  const [resolved, setResolved] = useState<{ url: string; address: string | undefined }>()
  // Holds the failed address, not a flag, so another address gets its own try.
  const [broken, setBroken] = useState<string>()

  // These stand for themselves everywhere.
  const isPlain = /^(?:data|https?):/i.test(url)
  useEffect(() => {
    if (isPlain || url === '') return
    let isCurrent = true
    const answer = (address: string | undefined) => {
      if (isCurrent) setResolved({ url, address })
    }
    // A failed lookup counts as no address, which leads to the fallback.
    resolve(url).then(answer, () => answer(undefined))
    return () => {
      isCurrent = false
    }
  }, [isPlain, resolve, url])

  // After `url` changes, the old answer no longer matches and isn't drawn for the new attachment.
  const address = isPlain ? url : resolved?.url === url ? resolved.address : undefined
  if (!address || address === broken) return fallback
  return (
    <img
      {...image}
      alt={image.alt}
      draggable={false}
      loading="lazy"
      referrerPolicy="no-referrer"
      src={address}
      onError={() => setBroken(address)}
    />
  )
}
