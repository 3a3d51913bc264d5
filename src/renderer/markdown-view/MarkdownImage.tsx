import { ImageIcon, XIcon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { ipc } from '../base/ipc.ts'
import { useStoreValue } from '../base/value-store.ts'
import { Button } from '../controls/button.tsx'
import { Dialog, DialogClose, DialogContent, DialogTitle, DialogTrigger } from '../controls/dialog.tsx'
import { fileUrlForPath, localFilePathFromHref, resolveRelativeLink } from '../files/link-paths.ts'
import { allowedWebMedia, allowWebMedia } from '../surface/allowed-web-media.ts'
import { getWorkspace } from '../workspace/workspace-store.ts'
import { MarkdownLink } from './MarkdownLink.tsx'

const MAX_LABEL = 512

export interface MarkdownImageProps {
  alt?: string
  height?: number | string
  src?: string
  width?: number | string
}

/** A picture in a text; a click shows it large. One that can't be shown is a link to it. */
export function MarkdownImage({ alt, height, src = '', width }: MarkdownImageProps) {
  const filePath = filePathOf(src)
  const fileUrl = useFilePreview(filePath)
  // While an answer is written, its addresses change: the first ones may lead nowhere.
  const [failed, setFailed] = useState<string>()
  const allowed = useStoreValue(allowedWebMedia)
  // In a page that comes from a file, an address without its scheme would name a file of another machine.
  const address = filePath === undefined ? src.replace(/^[\\/]{2}/, 'https://') : fileUrl
  if (!src || address === '') return null
  const label = (alt?.trim() || 'Image preview').slice(0, MAX_LABEL)
  if (address === undefined || address === failed) {
    return <MarkdownLink href={filePath === undefined ? src : fileUrlForPath(filePath)}>{label}</MarkdownLink>
  }
  const host = filePath === undefined ? webHostOf(address) : undefined
  if (host !== undefined && !allowed.has(address)) {
    return (
      <span className="chat-web-image">
        <ImageIcon aria-hidden className="size-4 shrink-0" />
        <span className="truncate">
          {alt?.trim() ? `${label} · ` : ''}
          {host}
        </span>
        <Button size="sm" title={address} variant="outline" onClick={() => allowWebMedia(address)}>
          Load picture
        </Button>
      </span>
    )
  }
  return (
    <Dialog>
      <DialogTrigger asChild>
        <button type="button" aria-label={`Preview ${label}`} className="focus-ring chat-image">
          <img alt={label} height={height} src={address} width={width} onError={() => setFailed(address)} />
        </button>
      </DialogTrigger>
      <DialogContent aria-describedby={undefined} className="w-fit max-w-[72vw] p-2" showCloseButton={false}>
        <DialogTitle className="sr-only">{label}</DialogTitle>
        <img alt={label} className="max-h-[72vh] max-w-full object-contain" src={address} />
        <DialogClose asChild>
          <Button
            aria-label="Close image preview"
            className="absolute top-3 right-3"
            size="icon-sm"
            variant="outline"
          >
            <XIcon />
          </Button>
        </DialogClose>
      </DialogContent>
    </Dialog>
  )
}

function webHostOf(address: string): string | undefined {
  const url = URL.canParse(address) && new URL(address)
  return url && /^https?:$/.test(url.protocol) ? url.host : undefined
}

/** Undefined for a picture from the web. */
function filePathOf(src: string): string | undefined {
  if (/^\/(?!\/)/.test(src)) return localFilePathFromHref(`file://${src}`)
  const rootPath = getWorkspace()?.rootPath
  return rootPath === undefined ? undefined : resolveRelativeLink(src, rootPath)
}

/** Where the page finds a file of the project: empty until it is known, undefined when there is nothing to see. */
function useFilePreview(filePath: string | undefined): string | undefined {
  const [url, setUrl] = useState<string | undefined>('')
  useEffect(() => {
    if (filePath === undefined) return
    let isCurrent = true
    ipc.client.workspace.getWorkspaceFilePreview({ filePath }).then(
      ({ fileUrl }) => isCurrent && setUrl(fileUrl),
      () => isCurrent && setUrl(undefined),
    )
    return () => {
      isCurrent = false
    }
  }, [filePath])
  return url
}
