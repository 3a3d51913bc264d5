import { useNavigate, useRouter } from '@tanstack/react-router'
import { ArrowLeftIcon } from 'lucide-react'
import { useEffect } from 'react'
import { Button } from '../controls/button.tsx'
import { useWorkspace } from '../shell/index.ts'
import { ArchiveSettingsPage } from './ArchiveSettingsPage.tsx'

/** Lies over the workspace, which stays as it was left. */
export function SettingsPage() {
  const { history } = useRouter()
  const navigate = useNavigate()
  const currentWorkspacePath = useWorkspace(workspace => workspace?.rootPath)
  const goBack = () => (history.canGoBack() ? history.back() : void navigate({ to: '/canvas', search: {} }))

  useEffect(() => {
    const leave = (event: KeyboardEvent) => {
      // A dialog or a search field has its own use for the key.
      const isTaken = event.defaultPrevented || (event.target as Element).closest('[role=alertdialog], input')
      if (event.key === 'Escape' && !isTaken) history.back()
    }
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [history])

  return (
    <div className="flex h-full flex-col">
      <div className="draglayer flex h-(--workspace-header-height) shrink-0 items-center px-3">
        <Button data-settings-back="" variant="ghost" onClick={goBack}>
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
