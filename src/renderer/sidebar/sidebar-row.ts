import { cn } from '../controls/cn.ts'

/**
 * What the rows stand on. The dark scheme has text colours of its own, and takes the theme's tone alone. Where the window
 * itself is of glass, its colours are seen through it.
 */
export const sidebarColorsClass = cn(
  'bg-sidebar bg-(image:--sidebar-glass) text-sidebar-foreground',
  '[--dez-shell-label-color:var(--dez-sidebar-icon-color)]',
  'dark:bg-(image:--sidebar-dark-glass) dark:[--dez-shell-label-color:var(--sidebar-foreground)]',
  'on-glass:bg-none on-glass:bg-transparent',
)

/** The look of every row in the sidebar. The appearance settings replace the numbers and colours. */
export const sidebarRowClass = cn(
  'workspace-sidebar-row focus-ring-inset relative flex w-full min-w-0 cursor-default select-none items-center gap-2 text-left',
  'h-(--dez-sidebar-row-height) rounded-(--dez-sidebar-row-radius) pr-2 pl-(--dez-sidebar-row-inset)',
  'font-[number:var(--dez-sidebar-label-weight)] text-[length:var(--dez-sidebar-label-size)]',
  'text-(--dez-sidebar-label-color) dark:text-sidebar-foreground [&_svg]:shrink-0',
  'hover:bg-[color-mix(in_srgb,var(--dez-sidebar-label-active)_var(--dez-sidebar-hover-opacity),transparent)]',
  'dark:hover:bg-white/5 [&_[data-sidebar-monochrome-icon]]:stroke-2',
  'not-in-data-dragging:hover:[&_[data-sidebar-monochrome-icon]]:text-(--dez-sidebar-label-active)',
  'dark:hover:[&_[data-sidebar-monochrome-icon]]:text-sidebar-accent-foreground',
)

/** What stands between the rows. */
export const sidebarMutedClass = 'text-(--dez-sidebar-label-muted) dark:text-muted-foreground'

/** Only where something lands is marked while something is dragged. */
export const sidebarRowQuietClass =
  'group-data-dragging/tasks:hover:bg-transparent dark:group-data-dragging/tasks:hover:bg-transparent'

/** The row of what is shown beside the sidebar. */
export const sidebarRowSelectedClass = cn(
  'workspace-sidebar-selected bg-(--dez-sidebar-selected-background) hover:bg-(--dez-sidebar-selected-background)',
  // Its icons too: those of the other rows may be as light as this one's ground.
  '[--dez-shell-label-color:var(--dez-sidebar-label-active)] [--dez-sidebar-icon-color:var(--dez-sidebar-label-active)]',
  'dark:[--dez-shell-label-color:var(--sidebar-accent-foreground)]',
  'text-(--dez-sidebar-label-active) dark:bg-white/12 dark:text-sidebar-accent-foreground dark:hover:bg-white/12',
  'shadow-[0_0.8px_var(--dez-sidebar-shadow-blur)_rgb(0_0_0/var(--dez-sidebar-shadow-opacity))]',
)

/** A row that a command is about: one of several that were chosen, or the one whose menu is open. */
export const sidebarRowMarkedClass =
  'bg-[rgba(55,53,47,0.08)] hover:bg-[rgba(55,53,47,0.08)] dark:bg-white/7 dark:hover:bg-white/7'

/** What is dragged lands in this row. */
export const sidebarDropTargetClass = cn(
  'bg-blue-500 text-white hover:bg-blue-500 dark:bg-blue-500 dark:text-white dark:hover:bg-blue-500',
  '[&_img]:brightness-0 [&_img]:invert [&_svg]:text-white',
)

/** Holds the buttons at the end of a row, which always keeps their room free. */
export const sidebarRowActionsClass =
  'absolute inset-y-0 right-1 flex items-center group-data-dragging/tasks:invisible'

/** A small button at the end of a row, which shows while the pointer is over the row. */
export const sidebarRowActionClass = cn(
  'focus-ring-inset flex size-6 shrink-0 items-center justify-center rounded-md text-(--dez-sidebar-icon-color,#91918e) opacity-0',
  'hover:bg-sidebar-foreground/10 focus-visible:opacity-100 data-[state=open]:opacity-100 dark:text-sidebar-foreground',
  'group-hover/row:opacity-100 [&_svg]:size-4',
)
