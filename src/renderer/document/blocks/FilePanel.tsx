/*
 * Gives a block its file in one of two ways: a file chosen from disk goes to `storeChosenFile`,
 * and a typed address is written straight into the block's props. The block's type decides the
 * labels and which files the chooser accepts. Both ways hand the keyboard back to the editor.
 */
import { filenameFromURL } from '@blocknote/core'
import { FilePanelExtension } from '@blocknote/core/extensions'
import { FilePanelController, type FilePanelProps, useDictionary, useExtension } from '@blocknote/react'
import { UploadIcon } from 'lucide-react'
import { type FormEvent, useRef, useState } from 'react'
import { Button } from '../../controls/button.tsx'
import { Input } from '../../controls/input.tsx'
import { storeChosenFile } from '../added-files.ts'
import type { PartialDocumentBlock } from '../document-schema.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/**
 * Lives outside the component so that each render passes the same object.
 */
const FLOATING = { useFloatingOptions: { placement: 'bottom-start' as const } }

/** Where a block gets its file from. The kit's own keeps the keyboard afterwards, and doesn't say why a file is refused. */
export function DocumentFilePanel() {
  return <FilePanelController filePanel={Panel} floatingUIOptions={FLOATING} />
}

function Panel({ blockId }: FilePanelProps) {
  const editor = useDocumentEditor()
  const { embed, upload } = useDictionary().file_panel
  const { closeMenu } = useExtension(FilePanelExtension)
  const chooser = useRef<HTMLInputElement>(null)
  const [address, setAddress] = useState('')
  // A block that is gone by now is treated as a `file`, so that the lookups below still find
  // something.
  const { type } = editor.getBlock(blockId) ?? { type: 'file' as const }
  const labelIn = (labels: Record<string, string>) => labels[type] ?? labels.file!
  // Without a list here the input gets no `accept`, and the chooser doesn't filter.
  const { fileBlockAccept } = (editor.schema.blockSpecs[type].implementation.meta ?? {}) as {
    fileBlockAccept?: string[]
  }
  // A chooser that was left without a file changes nothing and the panel stays. Otherwise the
  // panel closes and the editor has the keyboard before storing starts, as nothing here waits for
  // its end.
  const store = (file: File | undefined) => {
    if (!file) return
    closeMenu()
    editor.focus()
    void storeChosenFile(editor, blockId, file)
  }
  // The browser would submit the form and load a page without `preventDefault`. An address of
  // nothing but spaces is ignored.
  const show = (event: FormEvent) => {
    event.preventDefault()
    const url = address.trim()
    if (!url) return
    const change = { props: { name: filenameFromURL(url), url } } as PartialDocumentBlock
    editor.updateBlock(blockId, change)
    editor.focus()
  }
  return (
    <form
      className="flex w-80 max-w-full flex-col gap-2 rounded-lg border bg-popover p-3 shadow-floating"
      onSubmit={show}
    >
      <Button className="w-full" variant="outline" onClick={() => chooser.current?.click()}>
        <UploadIcon className="size-4" />
        {labelIn(upload.file_placeholder)}
      </Button>
      <input
        ref={chooser}
        hidden
        accept={fileBlockAccept?.join(',')}
        aria-label={labelIn(upload.file_placeholder)}
        type="file"
        onChange={event => store(event.target.files?.[0])}
      />
      <div className="flex gap-2">
        <Input
          aria-label={embed.url_placeholder}
          placeholder={embed.url_placeholder}
          value={address}
          onChange={event => setAddress(event.target.value)}
        />
        <Button type="submit" variant="outline">
          {labelIn(embed.embed_button)}
        </Button>
      </div>
    </form>
  )
}
