import type { ComponentNode } from '../../../shared/design-system/component-tree.ts'

/**
 * An agent chose the properties of a tree, or a stranger whose project was opened. Here they become what a control may be
 * given: they hold nothing of the page, and lock nothing.
 */
export function nodeProps(
  { props = {}, type }: ComponentNode,
  { content, scope }: { content: readonly unknown[]; scope: string },
): Record<string, unknown> {
  const usable: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(props)) {
    if (IGNORED.has(name)) continue
    if (name === 'asChild' && !(CHILD_TAKES_PLACE.test(type) && hasOneChild(content))) continue
    const starting = STARTING_NAMES.find(row => row.name === name && row.types.test(type))
    if (starting) {
      if (starting.becomes && props[starting.becomes] === undefined) usable[starting.becomes] = value
      continue
    }
    usable[name] = typeof value === 'string' && ID_NAMES.has(name) ? scopedIds(value, scope) : value
  }
  if (type === 'ToggleGroup') usable.type ??= Array.isArray(usable.defaultValue) ? 'multiple' : 'single'
  if (type === 'Calendar' && Number(usable.numberOfMonths) > MAX_MONTHS) usable.numberOfMonths = MAX_MONTHS
  return usable
}

/** A year's months are more than anyone looks at, and a million of them would hold the page for good. */
const MAX_MONTHS = 12

/** What only our own code can say, and what would take the keyboard from whoever is writing elsewhere. */
const IGNORED: ReadonlySet<string> = new Set([
  '__proto__',
  'autoFocus',
  'autofocus',
  'container',
  'key',
  'modal',
  'portalContainer',
])

/** Others have parts of their own beside their children. */
const CHILD_TAKES_PLACE =
  /^(?:(?:AlertDialog|Collapsible|ContextMenu|Dialog|Drawer|DropdownMenu|Menubar|Popover|Sheet|Tooltip)Trigger|\w+Close|AlertDialog(?:Action|Cancel)|Badge|BreadcrumbLink|Button|ButtonGroupText|NavigationMenuLink)$/

/** A control that is drawn as its child's element needs exactly one. */
function hasOneChild(content: readonly unknown[]): boolean {
  return content.length === 1 && typeof content[0] === 'object'
}

/**
 * How something stands is how it begins: nobody answers the control's changes, so it would stay like that. A menu that
 * begins open would take the pointer from the whole window.
 */
const STARTING_NAMES: readonly { becomes?: string; name: string; types: RegExp }[] = [
  { name: 'open', types: /^(?:ContextMenu|DropdownMenu|MenubarSub|Select)$/ },
  { name: 'defaultOpen', types: /^(?:ContextMenu|DropdownMenu|MenubarSub|Select)$/ },
  { name: 'value', types: /^Menubar$/ },
  { name: 'defaultValue', types: /^Menubar$/ },
  { becomes: 'defaultOpen', name: 'open', types: /./ },
  { becomes: 'defaultPressed', name: 'pressed', types: /^Toggle$/ },
  { becomes: 'defaultValue', name: 'value', types: /^(?:Accordion|NavigationMenu|Slider|Tabs|ToggleGroup)$/ },
]

/** Elements are found by them in the whole page, and the next card may have the same. */
const ID_NAMES: ReadonlySet<string> = new Set([
  'aria-activedescendant',
  'aria-controls',
  'aria-describedby',
  'aria-details',
  'aria-errormessage',
  'aria-flowto',
  'aria-labelledby',
  'aria-owns',
  'commandFor',
  'form',
  'headers',
  'htmlFor',
  'id',
  'list',
  'name',
  'popoverTarget',
])

function scopedIds(value: string, scope: string): string {
  return value.replace(/\S+/g, id => `${scope}${id}`)
}
