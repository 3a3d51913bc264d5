import { ChevronRightIcon, EllipsisIcon, PlusIcon, SquarePenIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { useStoreValue } from '../base/value-store.ts'
import { cn } from '../controls/cn.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import {
  sidebarDropTargetClass,
  sidebarMutedClass,
  sidebarRowActionClass,
  sidebarRowClass,
  sidebarRowSelectedClass,
} from './sidebar-row.ts'
import { taskDrag } from './task-drag.ts'

/** One of the sidebar's two sections. The other one is slid out of view, beside it. */
export function SidebarSectionPanel({
  activeSection,
  children,
  section,
}: {
  activeSection: 'files' | 'tasks'
  children: ReactNode
  section: 'files' | 'tasks'
}) {
  const isActive = section === activeSection
  return (
    <div
      aria-hidden={!isActive}
      className={cn(
        'absolute inset-0 flex flex-col',
        'transition-transform duration-[180ms] ease-[cubic-bezier(0.22,1,0.36,1)]',
        !isActive && 'pointer-events-none',
        !isActive && (section === 'files' ? 'translate-x-full' : '-translate-x-full'),
      )}
      data-sidebar-section-panel={section}
      inert={!isActive}
    >
      {children}
    </div>
  )
}

/** The rows of a section, which scroll below what stays in sight. */
export function SidebarScroller({ children, className }: { children: ReactNode; className?: string }) {
  return (
    <div
      className={cn(
        'scrollbar-as-padding flex min-h-0 flex-col overflow-y-auto overflow-x-hidden pb-2 pl-2 *:shrink-0',
        className,
      )}
      onScroll={({ currentTarget }) =>
        currentTarget.toggleAttribute('data-scrolled', currentTarget.scrollTop > 0)
      }
    >
      <ScrolledEdge />
      {children}
    </div>
  )
}

/** Rows that are scrolled away go under a line. It shows while there are any. */
function ScrolledEdge() {
  return (
    <div
      aria-hidden="true"
      className="pointer-events-none sticky top-0 z-10 -ml-2 h-0 opacity-0 transition-opacity duration-150 in-data-scrolled:opacity-100"
    >
      <div className="h-2 border-sidebar-border border-t bg-linear-to-b from-sidebar-foreground/8 to-transparent" />
    </div>
  )
}

/** A square that centres an icon, so that all labels start at one line. */
export function SidebarIconSlot({ children, compact = false }: { children: ReactNode; compact?: boolean }) {
  return (
    <span
      aria-hidden="true"
      className={cn(
        'flex size-5 shrink-0 items-center justify-center text-(--dez-shell-label-color) [&>img]:size-4',
        compact ? '[&>svg]:size-4' : '[&>svg]:size-4.5',
      )}
    >
      {children}
    </span>
  )
}

/** A row that leads to a page. */
export function SidebarMainAction({
  icon,
  isActive = false,
  label,
  onClick,
}: {
  icon: ReactNode
  isActive?: boolean
  label: string
  onClick: () => void
}) {
  return (
    <button
      type="button"
      aria-current={isActive ? 'page' : undefined}
      className={cn(sidebarRowClass, isActive && sidebarRowSelectedClass)}
      onClick={onClick}
    >
      <SidebarIconSlot compact>{icon}</SidebarIconSlot>
      <span className="truncate">{label}</span>
    </button>
  )
}

export function NewTaskButton({
  isActive = false,
  label = 'New task',
  onOpenNewTaskPage,
  trigger = 'icon',
}: {
  isActive?: boolean
  label?: string
  onOpenNewTaskPage: () => void
  trigger?: 'full' | 'icon'
}) {
  if (trigger === 'full') {
    const icon = label === 'New Tab' ? <PlusIcon /> : <SquarePenIcon />
    return <SidebarMainAction icon={icon} isActive={isActive} label={label} onClick={onOpenNewTaskPage} />
  }
  return (
    <button
      type="button"
      aria-label="Add to Taskspaces"
      className={cn(sidebarRowActionClass, 'opacity-100')}
      title="Add to Taskspaces"
      onClick={onOpenNewTaskPage}
    >
      <PlusIcon />
    </button>
  )
}

export interface SidebarBlockHeaderProps extends ComponentProps<'div'> {
  actions?: ReactNode
  label: string
  onToggle: () => void
  open: boolean
}

/** The heading of a block of rows, which folds it. */
export function SidebarBlockHeader({
  actions,
  className,
  label,
  onToggle,
  open,
  title,
  ...props
}: SidebarBlockHeaderProps) {
  const name = `${open ? 'Collapse' : 'Expand'} ${label}`
  return (
    <div className={cn('group/row flex h-7 items-center rounded-md pr-1', className)} {...props}>
      <button
        type="button"
        aria-expanded={open}
        aria-label={name}
        className={cn(
          sidebarMutedClass,
          'focus-ring-inset flex h-full min-w-0 flex-1 items-center gap-1 rounded-md px-2 font-medium text-xs',
        )}
        title={title ?? name}
        onClick={onToggle}
      >
        {label}
        <ChevronRightIcon
          aria-hidden
          className={cn(
            'size-3 opacity-0 transition-[rotate,opacity] duration-200 group-focus-within/row:opacity-100 group-hover/row:opacity-100',
            open && 'rotate-90',
          )}
        />
      </button>
      {actions}
    </div>
  )
}

/** Tasks and groups that are dropped on it become the first pinned ones, files the last. */
export function PinnedSectionHeader(props: Pick<SidebarBlockHeaderProps, 'onToggle' | 'open'>) {
  const isDropTarget = useStoreValue(taskDrag, ({ hover }) => hover?.kind === 'pinned-header')
  const dropAttributes = isDropTarget
    ? { 'data-sidebar-tree-drop-target': 'direct', 'data-task-drop-target': 'direct' }
    : undefined
  return (
    <SidebarBlockHeader
      {...props}
      {...dropAttributes}
      className={isDropTarget ? cn(sidebarDropTargetClass, '[&_button]:text-white') : undefined}
      data-task-pinned-header=""
      label="Pinned"
    />
  )
}

/** Folds what it holds without taking it away. */
export function SidebarBlockBody({
  children,
  className,
  open,
}: {
  children: ReactNode
  className?: string
  open: boolean
}) {
  return (
    <div
      aria-hidden={!open}
      className={cn(
        'grid transition-[grid-template-rows,opacity] duration-200 ease-[cubic-bezier(0.33,1,0.68,1)]',
        open ? 'grid-rows-[1fr]' : 'pointer-events-none grid-rows-[0fr] opacity-0',
        className,
      )}
      inert={!open}
    >
      {/* Room for the shadow of a selected row. */}
      <div className="-mx-1 flex min-h-0 flex-col overflow-hidden px-1 pb-1">{children}</div>
    </div>
  )
}

export function RecentActionsMenu({ hasTasks, onClearAll }: { hasTasks: boolean; onClearAll: () => void }) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <button
          type="button"
          aria-label="Recent actions"
          className={sidebarRowActionClass}
          title="Recent actions"
        >
          <EllipsisIcon />
        </button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-40">
        <DropdownMenuItem disabled>Auto organize</DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem disabled={!hasTasks} onSelect={onClearAll}>
          Clear all
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
