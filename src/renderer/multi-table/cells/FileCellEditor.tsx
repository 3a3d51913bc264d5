/*
 * Edits the files of a cell in a popover: they can be added by drop or file dialog, opened,
 * downloaded and removed. The list is read from `value` on each render, so the cell's value stays
 * the one source of it. Adding and removing first hand the new value to `onChange` and then ask
 * for the commit, which ends the edit. Opening a picture either leaves it to the caller or
 * replaces the popover with a preview dialog.
 */
import { DownloadIcon, UploadIcon, XIcon } from 'lucide-react'
import { type MouseEvent, useRef, useState } from 'react'
import { type AttachmentItem, serializeLinkItems } from '../../../shared/multi-table/index.ts'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '../../controls/dialog.tsx'
import { Spinner } from '../../controls/spinner.tsx'
import { toast } from '../../controls/toast.tsx'
import type { CellEditorProps } from '../editor-types.ts'
import { takeKeyboard } from '../take-keyboard.ts'
import { AttachmentChips, AttachmentThumbnail } from './AttachmentChips.tsx'
import { AttachmentImage } from './AttachmentImage.tsx'
import {
  attachmentsOf,
  cellWithFiles,
  downloadAttachment,
  isDataUrlAttachment,
  isImageAttachment,
  readFiles,
} from './attachments.ts'
import { CellPopover } from './CellPopover.tsx'
import { cellTextClass } from './cell-look.ts'
import { walkByArrows } from './walk-by-arrows.ts'

export function FileCellEditor(props: CellEditorProps) {
  const { field, onChange, onOpenFile, onRequestCancel, onRequestCommit, value } = props
  const items = attachmentsOf(value, 'file')
  const [error, setError] = useState<string>()
  // While this is set, the upload button is only marked as disabled and ignores clicks. A button
  // that is really disabled can't hold the focus, and the keyboard would leave the popover.
  const [isUploading, setIsUploading] = useState(false)
  const [isDraggedOver, setIsDraggedOver] = useState(false)
  const [preview, setPreview] = useState<AttachmentItem>()
  // The file input is hidden; the visible button opens its dialog by clicking it through this ref.
  const chooser = useRef<HTMLInputElement>(null)

  // Does nothing for an empty list, which a drop of something other than files gives. When reading
  // fails, neither `onChange` nor the commit is reached: the cell keeps its value and the popover
  // stays open with the message.
  async function upload(files: File[]) {
    if (files.length === 0) return
    setError(undefined)
    setIsUploading(true)
    try {
      onChange(cellWithFiles(value, await readFiles(files)))
      onRequestCommit()
    } catch (cause) {
      console.warn('Unable to upload multi-table attachments.', cause)
      setError('File upload failed')
    } finally {
      // Runs after success and failure alike, so the button can't stay in its busy look.
      setIsUploading(false)
    }
  }

  // Leaves the cell and the edit as they are. A failure is told in a toast with the file's name,
  // apart from the upload message in the popover.
  async function download(item: AttachmentItem) {
    try {
      await downloadAttachment(item)
    } catch (cause) {
      console.warn('An attached file could not be saved.', cause)
      toast.error('The file could not be saved.', { description: item.name })
    }
  }

  // A file with a relative path goes to `onOpenFile`, if the caller gave one, and the edit ends.
  // Without either, the preview opens and the edit goes on until the dialog closes.
  function open(item: AttachmentItem) {
    if (item.relativePath && onOpenFile) {
      onOpenFile(item.relativePath, item.name)
      onRequestCommit()
    } else setPreview(item)
  }

  // The chips have no handlers of their own, so one click handler on the whole trigger finds the
  // pressed one by its id attribute. A press beside the chips or on the "+3" finds no item and
  // does nothing, and neither does one on a file that is no image.
  function openPressed(event: MouseEvent) {
    const chip = (event.target as Element).closest('[data-multi-table-attachment-id]')
    const id = chip?.getAttribute('data-multi-table-attachment-id')
    const item = items.find(other => other.id === id)
    if (item && isImageAttachment(item)) open(item)
  }

  // Used in both results below, so the cell looks the same with the popover and with the preview.
  // The prevented mouse press leaves the focus where it is.
  const trigger = (
    <button
      aria-label={field.name}
      className={cn(cellTextClass, 'flex items-center outline-none', items.length > 0 && 'py-1.5')}
      data-multi-table-cell-editor=""
      tabIndex={-1}
      type="button"
      onClick={openPressed}
      onMouseDown={event => event.preventDefault()}
    >
      <AttachmentChips items={items} />
    </button>
  )

  // Nothing here sets `preview` back, so there is no way from the dialog to the popover: closing
  // it commits the edit. The return stands after all hooks, whose order must be the same in each
  // render.
  if (preview) {
    return (
      <>
        {trigger}
        <Dialog open onOpenChange={onRequestCommit}>
          <DialogContent className="w-fit max-w-[90%]" data-multi-table-cell-popup="">
            <DialogTitle className="sr-only">{preview.name || 'Attachment preview'}</DialogTitle>
            <DialogDescription className="sr-only">
              Full-size preview of the attached image.
            </DialogDescription>
            <AttachmentImage
              alt={preview.name}
              attachment={preview}
              className="max-h-[80vh] max-w-full object-contain"
              fallback={<p>This picture can't be shown.</p>}
            />
          </DialogContent>
        </Dialog>
      </>
    )
  }

  return (
    <CellPopover
      anchor={trigger}
      ariaLabel={`${field.name} files`}
      className="w-80 p-2"
      onKeyDown={event => {
        // Escape gives the edit up, while leaving the popover by a press outside commits it.
        if (event.key === 'Escape') onRequestCancel()
        else walkByArrows(event)
      }}
      onLeave={onRequestCommit}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button in it does the same */}
      <div
        className={cn(
          'flex flex-col items-center gap-2 rounded-md border border-dashed px-3 py-4 text-muted-foreground text-xs',
          isDraggedOver && 'border-ring bg-accent',
        )}
        onDragLeave={() => setIsDraggedOver(false)}
        onDragOver={event => {
          // Without this the browser doesn't allow a drop here.
          event.preventDefault()
          setIsDraggedOver(true)
        }}
        onDrop={event => {
          // Keeps the browser from opening the dropped file itself, and the drop from reaching
          // handlers further out.
          event.preventDefault()
          event.stopPropagation()
          setIsDraggedOver(false)
          void upload([...event.dataTransfer.files])
        }}
      >
        Drop a file or choose a local file
        <Button
          ref={takeKeyboard}
          aria-disabled={isUploading}
          data-multi-table-cell-editor=""
          size="sm"
          variant="outline"
          onClick={() => !isUploading && chooser.current?.click()}
        >
          {isUploading ? <Spinner aria-hidden /> : <UploadIcon />}
          Upload file
        </Button>
        <input
          ref={chooser}
          aria-label={`${field.name} upload`}
          hidden
          multiple
          type="file"
          onChange={event => {
            // The copy must be made before the input is emptied, because that empties its file
            // list too.
            const files = [...(event.target.files ?? [])]
            // The same file can be chosen again.
            event.target.value = ''
            // Needs no handler for a rejection, as `upload` catches a failed read itself.
            void upload(files)
          }}
        />
      </div>
      {items.length > 0 && (
        <ul className="mt-2 flex flex-col gap-0.5">
          {items.map(item => (
            <li key={item.id} className="flex min-h-9 items-center gap-2 rounded-md px-1 hover:bg-accent">
              {isImageAttachment(item) ? (
                <button
                  aria-label={`Open ${item.name}`}
                  className="focus-ring shrink-0 rounded"
                  title="Preview"
                  type="button"
                  onClick={() => open(item)}
                >
                  <AttachmentThumbnail className="size-8" item={item} size={32} />
                </button>
              ) : (
                <span className="flex size-8 shrink-0 items-center justify-center">
                  <AttachmentThumbnail className="size-8" item={item} size={32} />
                </span>
              )}
              <span className="min-w-0 flex-1 truncate" title={item.name}>
                {item.name}
              </span>
              {isDataUrlAttachment(item) && (
                <Button
                  aria-label={`Download ${item.name}`}
                  size="icon-sm"
                  title="Download"
                  variant="ghost"
                  onClick={() => void download(item)}
                >
                  <DownloadIcon />
                </Button>
              )}
              <Button
                aria-label={`Remove ${item.name}`}
                size="icon-sm"
                title="Remove"
                variant="ghost"
                onClick={() => {
                  // Compares the objects themselves, so just the pressed entry goes, even if
                  // another one looks the same.
                  onChange(serializeLinkItems(items.filter(other => other !== item)))
                  onRequestCommit()
                }}
              >
                <XIcon />
              </Button>
            </li>
          ))}
        </ul>
      )}
      {error && (
        <p className="mt-2 px-1 text-destructive text-xs" role="alert">
          {error}
        </p>
      )}
    </CellPopover>
  )
}
