/*
 * Offers a menu behind a plus button for adding files to a message. The menu item clicks a hidden
 * file field, whose ref comes from the parent, so that the parent can open the same chooser.
 * Whatever is picked there goes to `onChosen` as a plain array.
 */
import { PaperclipIcon, PlusIcon } from 'lucide-react'
import type { RefObject } from 'react'
import { Button } from '../../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { shortcutText } from '../../controls/shortcut-text.ts'

export interface AddFilesMenuProps {
  /** The hidden field whose chooser opens, also for the shortcut. */
  chooser: RefObject<HTMLInputElement | null>
  disabled: boolean
  /**
   * Adds to what the message already has or replaces it, as the parent decides; nothing chosen is
   * remembered here.
   */
  onChosen: (files: File[]) => void
}

export function AddFilesMenu({ chooser, disabled, onChosen }: AddFilesMenuProps) {
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            aria-label="Add to message"
            className="text-muted-foreground"
            disabled={disabled}
            size="icon"
            title="Add to message"
            variant="ghost"
          >
            <PlusIcon />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start" side="top">
          <DropdownMenuItem onSelect={() => chooser.current?.click()}>
            <PaperclipIcon />
            Add files or photos
            <DropdownMenuShortcut>{shortcutText('Mod', 'Shift', 'A')}</DropdownMenuShortcut>
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <input
        ref={chooser}
        hidden
        multiple
        aria-label="Add files or photos"
        type="file"
        onChange={({ target }) => {
          // Copied into an array first, because emptying the field's value below also empties its
          // live `FileList`.
          const files = [...(target.files ?? [])]
          // The same file can be chosen again.
          target.value = ''
          onChosen(files)
        }}
      />
    </>
  )
}
