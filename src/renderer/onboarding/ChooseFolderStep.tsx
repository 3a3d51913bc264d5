/*
 * Draws the step in which a folder is picked and, if wanted, a workspace is named. The values and
 * actions come from the choice object, which the form and the folder button share; the components
 * here keep only a reference to the button for moving the focus. While the choice is busy, the
 * folder button, the clear button and the name field are disabled.
 */
import { FolderIcon, FolderPlusIcon, XIcon } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { lastPathSegment } from '../../shared/file-paths.ts'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import { Input } from '../controls/input.tsx'
import type { FolderChoice } from './folder-choice.ts'
import { StepFrame } from './StepFrame.tsx'

export function ChooseFolderStep({ choice }: { choice: FolderChoice }) {
  // An undefined folder means that none is chosen; the clear button is then not rendered at all.
  const { error, folder, isBusy, name } = choice
  return (
    <StepFrame
      bodyClassName="max-w-md"
      description="Corvana works inside a folder on your computer. Everything you make is saved there."
      step="project"
      title="Choose a folder to work in"
    >
      <form
        className="relative flex h-full flex-col gap-3"
        data-onboarding-workspace-folder
        onSubmit={event => {
          // Without this the browser would send the form itself and load the page anew.
          event.preventDefault()
          void choice.submit()
        }}
      >
        <div className="relative flex min-h-0 flex-1">
          <FolderButton choice={choice} />
          {folder !== undefined && (
            <Button
              aria-label="Clear selected folder"
              className="absolute top-2 right-2 text-muted-foreground"
              disabled={isBusy}
              size="icon-sm"
              title="Clear selected folder"
              variant="ghost"
              onClick={choice.clear}
            >
              <XIcon />
            </Button>
          )}
        </div>
        <Input
          aria-label="Workspace name"
          className="h-8 shrink-0"
          disabled={isBusy}
          maxLength={200}
          placeholder="Workspace name (optional)"
          value={name}
          onChange={event => choice.setName(event.target.value)}
        />
        {error && (
          <p className="absolute inset-x-0 top-full pt-3 text-center text-destructive" role="alert">
            {error}
          </p>
        )}
      </form>
    </StepFrame>
  )
}

/**
 * Shows the last part of the path with the whole path below it, which tells folders of the same
 * name apart. Its type is button so that a click picks a folder and doesn't submit the form around
 * it.
 */
function FolderButton({ choice: { choose, folder, isBusy } }: { choice: FolderChoice }) {
  const button = useRef<HTMLButtonElement>(null)
  // Only the change between none and some counts. Going from one folder to another leaves this
  // true, so the effect below doesn't run and the focus isn't moved; it does run on mount.
  const isChosen = folder !== undefined
  // What led here is out of reach for the keyboard until a folder is chosen, and what clears that goes with it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time that it changes
  useEffect(() => button.current?.focus(), [isChosen])
  const Icon = isChosen ? FolderIcon : FolderPlusIcon
  // Without a folder the title attribute is left out, the border is dashed and the second line
  // falls back to a hint.
  return (
    <button
      ref={button}
      type="button"
      aria-label={isChosen ? `Change folder, currently ${folder}` : 'Choose a folder'}
      className={cn(
        'focus-ring flex w-full min-w-0 flex-col items-center justify-center rounded-xl border px-10 transition-colors duration-100',
        'hover:bg-accent disabled:pointer-events-none disabled:opacity-60',
        !isChosen && 'border-input border-dashed',
      )}
      disabled={isBusy}
      title={folder}
      onClick={choose}
    >
      <Icon aria-hidden className="mb-2 size-6 text-muted-foreground" strokeWidth={1.5} />
      <span className="max-w-full truncate font-medium text-base">
        {isChosen ? lastPathSegment(folder) : 'Choose a folder'}
      </span>
      <span className="wrap-anywhere line-clamp-2 max-w-full text-muted-foreground text-xs">
        {folder ?? 'Your work will live in the folder you pick.'}
      </span>
    </button>
  )
}
