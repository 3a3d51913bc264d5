/*
 * Draws a table in a box that scrolls sideways, with one button that copies it as Markdown and one
 * that opens it in a dialog. Copying reads the cells from the drawn table element, not from the
 * React children, so the ref has to stay on the table in the text. The dialog draws the same
 * children a second time in a table of its own.
 */
import { CheckIcon, CopyIcon, Maximize2Icon } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { extractTableDataFromElement, tableDataToMarkdown } from 'streamdown'
import { useCopy } from '../base/use-copy.ts'
import { Button } from '../controls/button.tsx'
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from '../controls/dialog.tsx'

/** A table that scrolls where the column is too narrow for it. Its buttons show under the pointer. */
export function TableBlock({ children }: { children?: ReactNode }) {
  // Set once the table is mounted, which is before anyone can press the copy button; the non-null
  // assertions there rely on it.
  const table = useRef<HTMLTableElement>(null)
  const { copy, isCopied } = useCopy()
  return (
    <div className="chat-table">
      <div className="chat-table-actions">
        <Button
          aria-label={isCopied ? 'Copied' : 'Copy table'}
          size="icon-xs"
          title="Copy table"
          variant="ghost"
          onClick={() =>
            copy(tableDataToMarkdown(extractTableDataFromElement(table.current!)), table.current!)
          }
        >
          {isCopied ? <CheckIcon /> : <CopyIcon />}
        </Button>
        <Dialog>
          <DialogTrigger asChild>
            <Button aria-label="View full screen" size="icon-xs" title="View full screen" variant="ghost">
              <Maximize2Icon />
            </Button>
          </DialogTrigger>
          <DialogContent aria-describedby={undefined} className="max-h-none max-w-none">
            <DialogTitle>Table</DialogTitle>
            <div className="chat-markdown">
              <table>{children}</table>
            </div>
          </DialogContent>
        </Dialog>
      </div>
      <div className="overflow-x-auto">
        <table ref={table}>{children}</table>
      </div>
    </div>
  )
}
