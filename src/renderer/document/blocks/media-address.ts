import { useEffect, useState } from 'react'
import { ASSET_URL_PREFIX } from '../../../shared/document/index.ts'
import { ipc } from '../../base/ipc.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/** Where the media of a document were last found: a block that is drawn anew shows its own at once. */
const known = new WeakMap<object, Map<string, string>>()

export async function findMedia(editor: DocumentEditor, url: string): Promise<string> {
  const addresses = known.get(editor) ?? new Map<string, string>()
  known.set(editor, addresses)
  try {
    const address = editor.resolveFileUrl ? await editor.resolveFileUrl(url) : url
    addresses.set(url, address)
    return address
  } catch (error) {
    addresses.delete(url)
    throw error
  }
}

/** False when it wasn't there the last time. */
export const wasFound = (editor: DocumentEditor, url: string): boolean => known.get(editor)?.has(url) ?? false

async function readWebPdf(url: string): Promise<string> {
  const { fileUrl } = await ipc.client.workspace.readWebPdf({ url })
  const response = await fetch(fileUrl)
  if (!response.ok) throw new Error('The PDF file did not arrive.')
  return URL.createObjectURL(await response.blob())
}

/** What the page can show of a stored address. It may load pictures from the web, but no PDF. */
export function useMediaAddress(
  url: string,
  { isWebPdf = false } = {},
): {
  address: string | undefined
  fail: () => void
  isBroken: boolean
  /** It was found after all. */
  retry: () => void
} {
  const editor = useDocumentEditor()
  const [broken, setBroken] = useState<string>()
  const [found, setFound] = useState<{ address: string; url: string }>()
  useEffect(() => {
    if (!url) return
    let isCurrent = true
    const finding = isWebPdf ? readWebPdf(url) : findMedia(editor, url)
    finding.then(
      address => isCurrent && setFound({ address, url }),
      () => isCurrent && setBroken(url),
    )
    return () => {
      isCurrent = false
      if (isWebPdf) finding.then(URL.revokeObjectURL, () => undefined)
    }
  }, [editor, isWebPdf, url])
  const address = isWebPdf
    ? found?.url === url
      ? found.address
      : undefined
    : (known.get(editor)?.get(url) ?? (url.startsWith(ASSET_URL_PREFIX) ? undefined : webAddress(url)))
  return {
    address: url ? address : undefined,
    fail: () => setBroken(url),
    isBroken: url !== '' && broken === url,
    retry: () => setBroken(undefined),
  }
}

/** An address that needs no looking up. */
const webAddress = (url: string) => (/^https:/i.test(url) ? url : undefined)
