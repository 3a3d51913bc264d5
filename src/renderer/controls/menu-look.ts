import { cn } from './cn.ts'

/** The common look of dropdown menus, context menus, menu bars, select lists and command lists. */
export const menuPanelClass = cn(
  'z-50 min-w-36 overflow-y-auto overflow-x-hidden rounded-2xl border bg-popover p-1.5',
  'text-popover-foreground text-xs shadow-floating outline-none',
  'data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in',
  // The item under the pointer would take the keyboard once more while it fades.
  'data-[state=closed]:pointer-events-none',
)

export const menuItemClass = cn(
  'relative flex min-h-8 cursor-default select-none items-center gap-2 rounded-[10px] px-2 py-1 font-medium outline-none',
  'data-[highlighted]:bg-accent data-[highlighted]:text-accent-foreground',
  'data-[disabled]:pointer-events-none data-[disabled]:opacity-60',
  "[&_svg:not([class*='size-'])]:size-4 [&_svg]:pointer-events-none [&_svg]:stroke-[1.5] [&_svg]:shrink-0",
  "[&>svg:not([class*='text-'])]:text-muted-foreground",
)

/** For an item whose action can't be undone. */
export const menuItemDestructiveClass =
  "text-destructive data-[highlighted]:bg-destructive/10 data-[highlighted]:text-destructive [&>svg:not([class*='text-'])]:text-destructive"

/** Leaves room for the mark of a checked item: as much as an icon takes, so that a menu's texts begin at one edge. */
export const menuCheckItemClass = 'pl-8'

export const menuCheckMarkClass = 'absolute left-2 flex size-4 items-center justify-center'

export const menuLabelClass = 'px-2 py-1 font-medium text-muted-foreground text-xs'

export const menuSeparatorClass = 'mx-1.5 my-1 h-px bg-border'

export const menuShortcutClass = 'ml-auto pl-4 text-muted-foreground text-xs tabular-nums'
