/*
 * Draws headed groups of buttons that start something new. The buttons come from a table built
 * once when the module loads, in which each entry carries its own action. An action either asks
 * for a new task of a given kind or sends a window event, so the component holds no state and
 * waits for no result.
 */
import { FileInputIcon, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { TabKind } from '../../shared/workspace-record.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { TaskGroupFolderIcon } from '../icons/TabIcon.tsx'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'
import { requestNewTaskResource } from './request-task.ts'

/**
 * The id serves as the React key within its group and as the data-tool attribute, so it must be
 * unique there.
 */
interface QuickAction {
  id: string
  icon: ReactNode
  label: string
  run: () => void
}

function glyph(Icon: LucideIcon): ReactNode {
  return <Icon aria-hidden className="size-6 text-muted-foreground" strokeWidth={1.5} />
}

/**
 * The kind picks the icon and also becomes the id, so a kind can stand only once in a group.
 */
const create = (kind: TabKind, label: string): QuickAction => ({
  icon: glyph(TASK_KIND_LOOKS[kind].icon),
  id: kind,
  label,
  run: () => requestNewTaskResource({ kind }),
})

const NEW_TASK_QUICK_ACTIONS: { label: string; actions: QuickAction[] }[] = [
  {
    label: 'Create',
    actions: [
      create('document', 'New Page'),
      create('canvas', 'New Canvas'),
      create('multi-table', 'New Database'),
    ],
  },
  {
    label: 'Start with',
    actions: [
      create('terminal', 'Terminal'),
      {
        icon: glyph(FileInputIcon),
        id: 'import-file',
        label: 'Import file',
        run: () => void sendWindowEvent('corvana:workspace-import-file'),
      },
      {
        icon: <TaskGroupFolderIcon className="size-6" />,
        id: 'group',
        label: 'New Group',
        run: () => void sendWindowEvent('corvana:workspace-create-group'),
      },
    ],
  },
]

/**
 * The click count in event.detail is 1 for a first click, which runs the action, and 2 for the
 * second of a double click, which is dropped. A key press on the button gives 0 and so runs it
 * too.
 */
export function QuickActions() {
  return (
    <div className="grid gap-6 @3xl:grid-cols-2">
      {NEW_TASK_QUICK_ACTIONS.map(({ actions, label }) => (
        <section key={label} aria-label={label}>
          <h2 className="mb-2 text-muted-foreground text-sm">{label}</h2>
          <div className="grid grid-cols-3 gap-2">
            {actions.map(({ icon, id, label, run }) => (
              <button
                key={id}
                className="focus-ring flex h-24 min-w-0 flex-col items-start justify-between rounded-lg border bg-card p-3 text-left transition-colors duration-100 hover:border-ring/50 hover:bg-accent/50"
                data-tool={id}
                type="button"
                // A double click means one of them.
                onClick={event => event.detail < 2 && run()}
              >
                {icon}
                <span className="line-clamp-2 w-full leading-tight">{label}</span>
              </button>
            ))}
          </div>
        </section>
      ))}
    </div>
  )
}
