import { useEffect, useState } from 'react'
import { ASSET_URL_PREFIX } from '../../../shared/document/index.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/** Where the media of a document were last found: a block that is drawn anew shows its own at once. */
const known = new WeakMap<object, Map<string, string>>()

export async function findMedia(editor: DocumentEditor, url: string): Promise<string> {
  const address = editor.resolveFileUrl ? await editor.resolveFileUrl(url) : url
  const addresses = known.get(editor) ?? new Map<string, string>()
  known.set(editor, addresses.set(url, address))
  return address
}

/** What the page can show of a stored address. */
export function useMediaAddress(url: string): {
  address: string | undefined
  fail: () => void
  isBroken: boolean
} {
  const editor = useDocumentEditor()
  const [broken, setBroken] = useState<string>()
  const [, setFound] = useState<string>()
  useEffect(() => {
    if (!url) return
    let isCurrent = true
    findMedia(editor, url).then(
      address => isCurrent && setFound(address),
      () => isCurrent && setBroken(url),
    )
    return () => {
      isCurrent = false
    }
  }, [editor, url])
  const address =
    known.get(editor)?.get(url) ?? (url.startsWith(ASSET_URL_PREFIX) ? undefined : webAddress(url))
  return {
    address: url ? address : undefined,
    fail: () => setBroken(url),
    isBroken: url !== '' && broken === url,
  }
}

/** An address that needs no looking up. */
const webAddress = (url: string) => (/^https:/i.test(url) ? url : undefined)
