import { Suspense, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createDefaultMultiTableDocument } from '../../../shared/multi-table/index.ts'
import { onDemand } from '../../base/on-demand.ts'
import { loadMultiTableEditor, useTableSelectionInChat } from '../../multi-table/index.ts'
import { ResolveFileUrlProvider } from '../../surface/media-url.tsx'
import { BlockTable } from './block-table.ts'
import { holdOpenCell, openCellTyped } from './open-cells.ts'

const MultiTableEditor = onDemand(loadMultiTableEditor)

interface TableBlock {
  id: string
  props: { document: string }
}

interface BlockEditor {
  getBlock: (id: string) => TableBlock | undefined
  resolveFileUrl?: (url: string) => Promise<string>
  updateBlock: (id: string, change: { props: { document: string }; type: 'multiTable' }) => unknown
}

/**
 * The kit follows the mouse to place its own handles, and would look for a text table under it. And it would copy what is
 * selected in the text, and paste there.
 */
const OWN_EVENTS = ['copy', 'cut', 'mousedown', 'mousemove', 'mouseup', 'paste']

/** What takes the keyboard, is dragged, or has a use of its own for a press. */
const PRESSED =
  'a, button, input, label, select, textarea, [contenteditable="true"], [draggable="true"], :is(td, th, [role="gridcell"])[tabindex]'

/**
 * From an empty place of the table the browser would put the cursor into the text beside it, where the next key may
 * remove the table.
 */
function keepCursor(event: MouseEvent): void {
  const { currentTarget: root, target } = event
  if (!(root instanceof Element) || !(target instanceof Element)) return
  const isText = [...target.childNodes].some(node => node instanceof Text && node.data.trim() !== '')
  if (!isText && !root.contains(target.closest(PRESSED))) event.preventDefault()
}

/** A table inside a document. Its text is part of the document, and is saved with it. */
export function MultiTableBlockView({ block, editor }: { block: TableBlock; editor: BlockEditor }) {
  const { id } = block
  // On a canvas it may get the name that agents know it by.
  const name = useRef(id)
  useLayoutEffect(() => {
    name.current = id
  })
  const [table] = useState(
    () =>
      new BlockTable(
        () => editor.getBlock(name.current)?.props.document ?? '',
        text => editor.updateBlock(name.current, { props: { document: text }, type: 'multiTable' }),
      ),
  )
  const selectInChat = useTableSelectionInChat(id)
  const rootRef = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const stop = (event: Event) => event.stopPropagation()
    const root = rootRef.current
    for (const type of OWN_EVENTS) root?.addEventListener(type, stop)
    root?.addEventListener('mousedown', keepCursor)
    return () => {
      root?.removeEventListener('mousedown', keepCursor)
      for (const type of OWN_EVENTS) root?.removeEventListener(type, stop)
    }
  }, [])

  const document = table.read(block.props.document)
  const [empty] = useState(createDefaultMultiTableDocument)
  const shown = document ?? empty
  return (
    <div className="w-full min-w-0" contentEditable={false} data-multi-table-block="" ref={rootRef}>
      <ResolveFileUrlProvider resolveFileUrl={editor.resolveFileUrl}>
        <Suspense fallback={<div className="h-40" />}>
          <MultiTableEditor
            autoResizeToContent
            className="p-0"
            document={shown}
            loaded
            loadError={document ? undefined : 'Unsupported multi-table document.'}
            saveDocument={next => {
              table.change(next)
              return true
            }}
            selectionKey={id}
            setDocument={table.change}
            showTitle={false}
            title={shown.title || 'Database'}
            onCellOpen={cell => holdOpenCell(editor, cell)}
            onCellTyped={() => openCellTyped(editor)}
            onSelectionChange={selectInChat}
            onTitleChange={title => table.change(current => ({ ...current, title }))}
          />
        </Suspense>
      </ResolveFileUrlProvider>
    </div>
  )
}
