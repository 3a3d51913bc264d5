import { useRef } from 'react'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { useTakesLetters } from '../base/keyboard.ts'
import { Button } from '../controls/button.tsx'
import { markBegunOnThisComputer } from '../tasks/begun-tasks.ts'

export interface UnbegunTaskProps {
  /** What the button says. */
  action: string
  active: boolean
  tab: WorkspaceTab
  text: string
}

/**
 * The question in place of a Task that would start something and has come with a project's folder, which may be a
 * stranger's.
 */
export function UnbegunTask({ action, active, tab, text }: UnbegunTaskProps) {
  const place = useRef<HTMLDivElement>(null)
  // Nobody answers it by what he has typed for another Task.
  useTakesLetters(active, { element: () => place.current, focus: () => place.current?.focus() })
  return (
    <div
      ref={place}
      className="flex size-full min-h-0 flex-col items-center justify-center gap-3 p-8 text-center outline-none"
      tabIndex={-1}
    >
      <p>{text}</p>
      <Button variant="outline" onClick={() => markBegunOnThisComputer(tab.id)}>
        {action}
      </Button>
    </div>
  )
}
