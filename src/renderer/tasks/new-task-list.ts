import { isTaskKind, type TabKind } from '../../shared/tasks/task-kinds.ts'
import type { CommandDialogOption } from '../../shared/window-records.ts'
import { trackSurfaceUsed } from '../base/analytics.ts'
import { lendKeyboard } from '../base/keyboard.ts'
import { toast } from '../controls/toast.tsx'
import { createWorkspaceTab } from './create-task.ts'

/** The list from which a new Task of any kind begins. It is a window of its own. */
const option = (kind: TabKind, label: string, description: string): CommandDialogOption => ({
  kind,
  label,
  description,
})

const NEW_TASK_OPTIONS: CommandDialogOption[] = [
  option('agent', 'Chat', 'Work on something with an agent'),
  option('document', 'Note', 'Write text with pictures, tables and code'),
  option('canvas', 'Canvas', 'Draw and arrange ideas without an edge'),
  option('multi-table', 'Database', 'Keep records in tables, boards and calendars'),
  option('browser', 'Browser', 'Open a web page beside your work'),
  option('terminal', 'Terminal', 'Run commands in the project folder'),
  option('design-system', 'Design system', 'Set the look of what agents build'),
  option('new-tab', 'New tab', 'Decide there what it becomes'),
]

export function openNewTaskList(): void {
  trackSurfaceUsed('command_dialog')
  lendKeyboard(window.browser.openCommandDialog(NEW_TASK_OPTIONS)).catch(error => {
    console.warn('Failed to open the list of new Tasks.', error)
    toast.error('The list could not be opened. Please try again.')
  })
}

export function connectNewTaskList(): () => void {
  return window.browser.onCommandDialogSelect(kind => {
    if (!isTaskKind(kind)) return
    const options = { renameAfterCreate: kind !== 'new-tab', source: 'command_dialog' as const }
    createWorkspaceTab(kind, undefined, options).catch(error => {
      console.warn('Failed to create the Task.', error)
      toast.error('The Task could not be created. Please try again.')
    })
  })
}
