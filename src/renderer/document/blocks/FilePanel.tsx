import { filenameFromURL } from '@blocknote/core'
import { FilePanelExtension } from '@blocknote/core/extensions'
import {
  FilePanel,
  FilePanelController,
  type FilePanelProps,
  useComponentsContext,
  useDictionary,
  useExtension,
} from '@blocknote/react'
import { useState } from 'react'
import { storeChosenFile } from '../added-files.ts'
import type { PartialDocumentBlock } from '../document-schema.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/** Where a block gets its file from. The kit's own keeps the keyboard afterwards, and doesn't say why a file is refused. */
export function DocumentFilePanel() {
  return <FilePanelController filePanel={Panel} />
}

function Panel(props: FilePanelProps) {
  const { embed, upload } = useDictionary().file_panel
  const tabs = [
    { name: upload.title, tabPanel: <UploadTab {...props} /> },
    { name: embed.title, tabPanel: <EmbedTab {...props} /> },
  ]
  return <FilePanel {...props} tabs={tabs} />
}

/** The block that the panel belongs to, and how its menu's texts name that. */
function usePanelBlock({ blockId }: FilePanelProps) {
  const editor = useDocumentEditor()
  const { FilePanel: Parts } = useComponentsContext()!
  const { type } = editor.getBlock(blockId) ?? { type: 'file' as const }
  const labelIn = (labels: Record<string, string>) => labels[type] ?? labels.file!
  return { editor, labelIn, Parts, type }
}

function UploadTab(props: FilePanelProps) {
  const { editor, labelIn, Parts, type } = usePanelBlock(props)
  const { upload } = useDictionary().file_panel
  const { closeMenu } = useExtension(FilePanelExtension)
  const { fileBlockAccept } = (editor.schema.blockSpecs[type].implementation.meta ?? {}) as {
    fileBlockAccept?: string[]
  }
  return (
    <Parts.TabPanel className="bn-tab-panel">
      <Parts.FileInput
        accept={fileBlockAccept?.join(',') ?? '*/*'}
        className="bn-file-input"
        placeholder={labelIn(upload.file_placeholder)}
        value={null}
        onChange={file => {
          if (!file) return
          closeMenu()
          editor.focus()
          void storeChosenFile(editor, props.blockId, file)
        }}
      />
    </Parts.TabPanel>
  )
}

function EmbedTab(props: FilePanelProps) {
  const { editor, labelIn, Parts } = usePanelBlock(props)
  const { embed } = useDictionary().file_panel
  const [address, setAddress] = useState('')
  const show = () => {
    const url = address.trim()
    if (!url) return
    const change = { props: { name: filenameFromURL(url), url } } as PartialDocumentBlock
    editor.updateBlock(props.blockId, change)
    editor.focus()
  }
  return (
    <Parts.TabPanel className="bn-tab-panel">
      <Parts.TextInput
        className="bn-text-input"
        placeholder={embed.url_placeholder}
        value={address}
        onChange={event => setAddress(event.currentTarget.value)}
        onKeyDown={event => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault()
          show()
        }}
      />
      <Parts.Button className="bn-button" onClick={show}>
        {labelIn(embed.embed_button)}
      </Parts.Button>
    </Parts.TabPanel>
  )
}
