import type { ComponentNode } from '../../../shared/design-system/component-tree.ts'
import { membersOf } from '../../../shared/unknown-values.ts'

/** The last value of each control, by its node's key, and in `lastAction` the key of the button pressed last. */
export type ComponentInteractionState = Record<string, unknown>

export type UpdateInteraction = (key: string, value: unknown) => void

interface Wiring {
  types: readonly string[]
  /** The property that takes the recorded value, if it is of a kind that it can take. */
  recorded?: (value: unknown) => Record<string, unknown> | undefined
  /** The property that tells of a change. */
  change: string
  read?: (reported: unknown) => unknown
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

const WIRINGS: readonly Wiring[] = [
  {
    types: ['Input', 'Textarea'],
    recorded: value => ({ value: textOf(value) }),
    change: 'onChange',
    read: event => (event as { target: { value: string } }).target.value,
  },
  {
    types: ['Checkbox', 'Switch', 'Toggle'],
    recorded: value => (typeof value === 'boolean' ? { checked: value } : undefined),
    change: 'onCheckedChange',
  },
  {
    types: ['Select', 'RadioGroup'],
    recorded: value => (typeof value === 'string' ? { value } : undefined),
    change: 'onValueChange',
  },
  { types: ['Slider', 'Accordion', 'Collapsible', 'Tabs', 'ToggleGroup'], change: 'onValueChange' },
]

const ACTIONS: ReadonlySet<string> = new Set([
  'Button',
  'AlertDialogAction',
  'AlertDialogCancel',
  'AlertDialogTrigger',
  'DialogClose',
  'DialogTrigger',
  'DrawerClose',
  'DrawerTrigger',
  'DropdownMenuItem',
  'DropdownMenuTrigger',
  'PopoverTrigger',
  'SheetClose',
  'SheetTrigger',
  'TooltipTrigger',
])

/** Gives a control what was recorded of it, and records what it tells. Until then it is as the agent wrote it. */
export function wireComponentInteraction(
  state: ComponentInteractionState,
  { type }: Pick<ComponentNode, 'type'>,
  key: string,
  props: Readonly<Record<string, unknown>>,
  update: UpdateInteraction,
): Record<string, unknown> {
  if (ACTIONS.has(type)) {
    const { onClick } = props
    return {
      ...props,
      onClick(event: unknown) {
        if (typeof onClick === 'function') onClick(event)
        update('lastAction', key)
      },
    }
  }
  const wiring = WIRINGS.find(({ types }) => types.includes(type))
  if (!wiring) return { ...props }
  const { change, recorded, read = value => value } = wiring
  return {
    ...props,
    // A field for files takes no text, and fails when it is given one.
    ...(Object.hasOwn(state, key) && props.type !== 'file' && recorded?.(state[key])),
    [change]: (reported: unknown) => update(key, read(reported)),
  }
}

export function parseInteractionState(text: string | undefined): ComponentInteractionState {
  try {
    const value: unknown = JSON.parse(text || '{}')
    return membersOf(value) as ComponentInteractionState
  } catch {
    return {}
  }
}

/** Under which a node's state is held: its own name, else where it stands. */
export function componentNodeKey({ id }: Pick<ComponentNode, 'id'>, path: string): string {
  return id?.trim() || path
}
