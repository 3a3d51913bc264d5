import { ArrowLeftIcon } from 'lucide-react'
import { useEffect } from 'react'
import { Button } from '../controls/button.tsx'
import { returnToWorkspace } from '../workspace/workspace-route.ts'
import { useWorkspace } from '../workspace/workspace-store.ts'
import { ArchiveSettingsPage } from './ArchiveSettingsPage.tsx'

/** A dialog has its own use for Escape, and so has a search field that holds something. */
function takesEscape(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement && target.value !== '') return true
  return target instanceof Element && target.closest('[role=alertdialog]') !== null
}

/** Lies over the workspace, which stays as it was left. */
export function SettingsPage() {
  const currentWorkspacePath = useWorkspace(workspace => workspace?.rootPath)

  useEffect(() => {
    const leave = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !takesEscape(event.target))
        void returnToWorkspace()
    }
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [])
  // Whoever reopens a Task from the menu bar wants to see it.
  useEffect(() => window.browser.onWorkspaceHistoryRestore(() => void returnToWorkspace()), [])

  return (
    <div className="flex h-full flex-col">
      <div className="draglayer flex h-(--workspace-header-height) shrink-0 items-center pr-3 pl-[calc(var(--window-lights-end)+0.75rem)]">
        <Button data-settings-back="" variant="ghost" onClick={returnToWorkspace}>
          <ArrowLeftIcon />
          Back to app
        </Button>
      </div>
      <main className="scrollbar-thin min-h-0 flex-1 overflow-y-auto px-8 pt-6 pb-12">
        <div className="mx-auto max-w-2xl">
          <ArchiveSettingsPage currentWorkspacePath={currentWorkspacePath} />
        </div>
      </main>
    </div>
  )
}
