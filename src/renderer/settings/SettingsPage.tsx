import { useSearch } from '@tanstack/react-router'
import { useEffect } from 'react'
import { returnToWorkspace } from '../workspace/workspace-route.ts'
import { SettingsLayout } from './SettingsLayout.tsx'

/** A dialog has its own use for Escape, and so has a search field that holds something. */
function takesEscape(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement && target.value !== '') return true
  return target instanceof Element && target.closest('[role=alertdialog]') !== null
}

/** Lies over the workspace, which stays as it was left. */
export function SettingsPage() {
  const { category } = useSearch({ from: '/settings' })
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

  return <SettingsLayout initialCategory={category} onBack={returnToWorkspace} />
}
