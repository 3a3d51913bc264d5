/*
 * Lets a file node take one image or PDF, by drop or by the file chooser, and shows what it holds.
 * Both ways end in `storeFile`, which checks the file, reads it as a data URL and writes that into
 * the shape's props. The card then draws from the props alone, so the file becomes part of the
 * canvas and of its undo history.
 */
import { FileTextIcon } from 'lucide-react'
import { type DragEvent, useRef } from 'react'
import type { Editor } from 'tldraw'
import { markDrag } from '../../content/frame/surface-input.ts'
import { type FlowNodeShape, flowNodeFile } from '../flow-node.ts'
import { readFileAsDataUrl } from '../run-images.ts'
import { ownInput } from './own-input.ts'

/** Holds one picture or PDF. */
export function FlowNodeFile({ editor, shape }: { editor: Editor; shape: FlowNodeShape }) {
  const chooser = useRef<HTMLInputElement>(null)
  const file = flowNodeFile(shape.props)
  const take = (chosen: File | undefined) => void storeFile(editor, shape, chosen)
  const drag = markDrag(editor)
  return (
    <div className="flex min-h-0 flex-1" {...ownInput(editor)}>
      <button
        type="button"
        aria-label="File drop zone"
        className="canvas-flow-card__drop-zone"
        onClick={() => chooser.current?.click()}
        onDragOver={event => {
          // Without this the browser does not accept a drop on the element.
          event.preventDefault()
          drag(event)
        }}
        onDrop={(event: DragEvent) => {
          // Keeps the browser from opening the dropped file itself. Of several files only the
          // first is taken.
          event.preventDefault()
          drag(event)
          take(event.dataTransfer.files[0])
        }}
      >
        {file?.url && (
          <img
            alt={file.name || 'Image file'}
            className="size-60 object-contain"
            draggable={false}
            src={file.url}
          />
        )}
        {file?.kind === 'pdf' && (
          <>
            <FileTextIcon className="size-8 text-muted-foreground" />
            <span className="rounded-sm bg-muted px-1.5 font-medium text-xs">PDF</span>
            <span className="max-w-full truncate">{file.name}</span>
          </>
        )}
        {!file && (
          <>
            <span>Drag an image or PDF file here</span>
            <span className="text-muted-foreground text-xs">or click to choose a file</span>
          </>
        )}
      </button>
      <input
        ref={chooser}
        accept="image/*,application/pdf,.pdf"
        aria-label="Choose file"
        hidden
        type="file"
        onChange={({ target }) => {
          take(target.files?.[0])
          // Emptied after each choice: the browser reports no change when the same file is chosen
          // twice in a row.
          target.value = ''
        }}
      />
    </div>
  )
}

async function storeFile(editor: Editor, { id }: FlowNodeShape, file: File | undefined): Promise<void> {
  // The input's `accept` does not hold for drops, so the type is checked here for both ways. A PDF
  // may come without a type and is then known by its name: "Plan.PDF" passes, "notes.txt" is
  // dropped without a word. So is `undefined`, as when text is dropped.
  const isImage = file?.type.startsWith('image/')
  if (!file || !(isImage || file.type === 'application/pdf' || /\.pdf$/i.test(file.name))) return
  try {
    // Read before the canvas is touched, so a failed read leaves neither an undo step nor half a
    // change.
    const fileDataUrl = await readFileAsDataUrl(file)
    editor.markHistoryStoppingPoint('choose flow node file')
    editor.updateShape({
      id,
      props: { fileDataUrl, fileKind: isImage ? 'image' : 'pdf', fileName: file.name },
      type: 'flow-node',
    })
  } catch (error) {
    console.error('Failed to read flow node file.', error)
  }
}
