import { ChevronDownIcon, ChevronRightIcon } from 'lucide-react'
import { useLayoutEffect, useState } from 'react'
import { cn } from '../controls/cn.ts'
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from '../controls/context-menu.tsx'
import { useFocusInList } from '../controls/use-focus-in-list.ts'
import type { ScheduledTaskRecord } from '../tools/schedules/schedule-record.ts'
import type { ScheduledTaskActions } from './ScheduledTasksPage.tsx'
import {
  type ScheduledStatus,
  scheduledTaskNextRunText,
  scheduledTaskRepeatText,
  scheduledTaskStatus,
  scheduledTaskToggleLabel,
} from './schedule-labels.ts'
import { allocateScheduledRows } from './scheduled-rows.ts'

const GROUPS: readonly ScheduledStatus[] = ['Active', 'Completed', 'Paused']
const ROW_HEIGHT = 60

export interface ScheduledTaskListProps {
  actions: ScheduledTaskActions
  onSelect: (taskId: string) => void
  selectedId: string | undefined
  /** Somebody was led to one of them. */
  showsAll: boolean
  tasks: readonly ScheduledTaskRecord[]
}

export function ScheduledTaskList({ showsAll, tasks, ...row }: ScheduledTaskListProps) {
  const [closed, setClosed] = useState<readonly ScheduledStatus[]>(showsAll ? [] : ['Paused'])
  // Who pauses a task goes on seeing it.
  const selected = tasks.find(({ id }) => id === row.selectedId)
  const status = selected && scheduledTaskStatus(selected)
  const [lastStatus, setLastStatus] = useState(status)
  if (status !== lastStatus) {
    setLastStatus(status)
    setClosed(closed.filter(other => other !== status))
  }
  const [isWhole, setWhole] = useState(showsAll)
  const [height, setHeight] = useState<number>()
  const focusInList = useFocusInList<HTMLDivElement>()
  const list = focusInList.ref
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => setHeight(list.current?.clientHeight))
    observer.observe(list.current!)
    return () => observer.disconnect()
  }, [list])
  const groups = GROUPS.map(status => ({
    isOpen: !closed.includes(status),
    status,
    tasks: tasks.filter(task => scheduledTaskStatus(task) === status),
  })).filter(group => group.tasks.length > 0)
  const sizes = groups.map(group => ({ isOpen: group.isOpen, size: group.tasks.length }))
  const rows = allocateScheduledRows(sizes, height, ROW_HEIGHT)
  const toggle = (status: ScheduledStatus) =>
    setClosed(closed.includes(status) ? closed.filter(other => other !== status) : [...closed, status])
  return (
    <div {...focusInList} className="min-h-0 flex-1 overflow-y-auto p-2">
      {groups.length === 0 && <p className="p-2 text-muted-foreground">No matching tasks</p>}
      {groups.map((group, index) => {
        const { isOpen, status } = group
        const hidden = group.tasks.length - rows[index]!
        const Chevron = isOpen ? ChevronDownIcon : ChevronRightIcon
        return (
          <section key={status} aria-label={status} className="mb-1">
            <button
              type="button"
              aria-expanded={isOpen}
              className="focus-ring flex h-7 w-full items-center gap-1 rounded-md px-1.5 font-medium text-muted-foreground text-xs hover:text-foreground"
              title={`${isOpen ? 'Collapse' : 'Expand'} ${status}`}
              onClick={() => toggle(status)}
            >
              <Chevron className="size-3.5" />
              {status}
            </button>
            {isOpen && (
              <ul>
                {group.tasks.slice(0, isWhole ? undefined : rows[index]).map(task => (
                  <TaskRow key={task.id} task={task} {...row} />
                ))}
              </ul>
            )}
            {isOpen && hidden > 0 && (
              <button
                type="button"
                className="focus-ring h-7 rounded-md px-2 text-muted-foreground text-xs hover:text-foreground"
                onClick={() => setWhole(!isWhole)}
              >
                {isWhole ? 'Show less' : 'Show more'}
              </button>
            )}
          </section>
        )
      })}
    </div>
  )
}

function TaskRow({
  actions,
  onSelect,
  selectedId,
  task,
}: Omit<ScheduledTaskListProps, 'showsAll' | 'tasks'> & { task: ScheduledTaskRecord }) {
  const isSelected = task.id === selectedId
  const text = `${scheduledTaskNextRunText(task)} · ${scheduledTaskRepeatText(task)}`
  return (
    <li>
      <ContextMenu>
        <ContextMenuTrigger asChild>
          <button
            type="button"
            aria-current={isSelected}
            className={cn(
              'focus-ring mb-1 block h-14 w-full rounded-md px-2.5 text-left',
              isSelected ? 'bg-accent' : 'hover:bg-accent/60',
            )}
            onClick={() => onSelect(task.id)}
            onContextMenu={() => onSelect(task.id)}
          >
            <span
              className={cn('block truncate', !task.enabled && 'text-muted-foreground')}
              title={task.title}
            >
              {task.title}
            </span>
            <span className="block truncate text-muted-foreground text-xs">{text}</span>
          </button>
        </ContextMenuTrigger>
        <ContextMenuContent>
          <ContextMenuItem onSelect={() => actions.edit(task)}>Edit</ContextMenuItem>
          <ContextMenuItem disabled={task.completedAt !== undefined} onSelect={() => actions.toggle(task)}>
            {scheduledTaskToggleLabel(task)}
          </ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem variant="destructive" onSelect={() => actions.remove(task)}>
            Delete
          </ContextMenuItem>
        </ContextMenuContent>
      </ContextMenu>
    </li>
  )
}
