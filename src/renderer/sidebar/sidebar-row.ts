import { cn } from '../controls/cn.ts'

/** The look of every row in the sidebar. The appearance settings replace the numbers through the variables. */
export const sidebarRowClass = cn(
  'workspace-sidebar-row focus-ring-inset flex w-full min-w-0 cursor-default select-none items-center gap-2 text-left',
  'h-[var(--dez-sidebar-row-height,30px)] rounded-[var(--dez-sidebar-row-radius,8px)] px-2',
  'font-[number:var(--dez-sidebar-label-weight,450)] text-[length:var(--dez-sidebar-label-size,13px)]',
  'text-[var(--dez-sidebar-label-color,var(--sidebar-foreground))]',
  'hover:bg-sidebar-foreground/5 [&_svg]:shrink-0',
)

export const sidebarRowSelectedClass = cn(
  'workspace-sidebar-selected bg-background shadow-raised hover:bg-background',
  'text-[var(--dez-sidebar-label-active,var(--sidebar-accent-foreground))] dark:bg-sidebar-accent dark:hover:bg-sidebar-accent',
)

/** A small button at the end of a row, which shows while the pointer is over the row. */
export const sidebarRowActionClass = cn(
  'focus-ring-inset flex size-6 shrink-0 items-center justify-center rounded-md text-muted-foreground opacity-0',
  'hover:bg-sidebar-foreground/10 hover:text-sidebar-foreground focus-visible:opacity-100 data-[state=open]:opacity-100',
  'group-hover/row:opacity-100 [&_svg]:size-4',
)
