import type { ReactNode } from 'react'
import { shownTaskTitle } from '../../shared/tasks/task-model.ts'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import { cn } from '../controls/cn.ts'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'
import { SURFACES } from './surfaces.ts'

export interface SurfaceSlotProps {
  children: ReactNode
  isActive: boolean
  tab: WorkspaceTab
}

/** Keeps a surface as it was left while another one is shown. */
export function SurfaceSlot({ children, isActive, tab }: SurfaceSlotProps) {
  // A canvas that shrinks to nothing loses its camera.
  const keepsLayout = SURFACES[tab.kind].keepsLayout === true
  return (
    <section
      aria-hidden={!isActive}
      // Told with whatever in it gets the keyboard first.
      aria-label={`${TASK_KIND_LOOKS[tab.kind].name} ${shownTaskTitle(tab)}`}
      className={cn(
        'flex min-h-0 min-w-0 flex-1 flex-col',
        !isActive && (keepsLayout ? 'pointer-events-none invisible absolute inset-0 opacity-0' : 'hidden'),
      )}
      data-keyboard-area
      inert={!isActive}
    >
      {children}
    </section>
  )
}
