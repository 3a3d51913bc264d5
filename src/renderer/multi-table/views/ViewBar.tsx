/*
 * Shows one view as a tab with its icon and name, a menu behind the name and a button for
 * renaming. ViewBar picks the view and hands the menu to ViewTab as children; while the view is
 * renamed, an input takes the place of both name and menu. Selecting, creating, renaming and
 * deleting all go to callbacks from the props, so a change is seen once new views or another
 * activeViewId come back.
 */
import { CheckIcon, ChevronDownIcon, PencilIcon, PlusIcon, Trash2Icon } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import type { MultiTableView } from '../../../shared/multi-table/index.ts'
import { Button } from '../../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import type { MultiTableToolbarProps } from '../editor-types.ts'
import { takeKeyboardSelecting } from '../take-keyboard.ts'
import { VIEW_TYPE_LABELS } from '../view-fields.ts'
import { ADDABLE_VIEW_TYPES, VIEW_TYPE_ICONS } from './view-look.ts'

/**
 * Picked from the props of the toolbar, so that a signature changed there holds here too.
 */
export type ViewBarProps = Pick<
  MultiTableToolbarProps,
  | 'activeViewId'
  | 'canManageViews'
  | 'onCreateView'
  | 'onDeleteView'
  | 'onRenameView'
  | 'onSelectView'
  | 'views'
>

/** The active view as a tab; the others are in its menu. */
export function ViewBar(props: ViewBarProps) {
  // An activeViewId that matches no view falls back to the first one, and without views nothing is
  // drawn.
  const view = props.views.find(({ id }) => id === props.activeViewId) ?? props.views[0]
  if (!view) return null
  return (
    <ViewTab
      canRename={props.canManageViews}
      view={view}
      onRename={name => props.onRenameView(view.id, name)}
    >
      <ViewSwitcherMenu {...props} view={view} />
    </ViewTab>
  )
}

/**
 * The children stand behind the name and are unmounted while it is edited.
 */
interface ViewTabProps {
  canRename: boolean
  children: ReactNode
  view: MultiTableView
  onRename: (name: string) => void
}

function ViewTab({ canRename, children, onRename, view }: ViewTabProps) {
  // Another view doesn't go on with the name that is being typed for this one.
  const [renamedId, setRenamedId] = useState<string>()
  const isRenaming = renamedId === view.id
  // Capitalized because JSX takes a lowercase name for an HTML element.
  const Icon = VIEW_TYPE_ICONS[view.type]
  return (
    <div className="group/tab flex items-center gap-0.5">
      <div className="relative flex h-8 min-w-0 items-center gap-1.5 rounded-md bg-muted px-2">
        <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        {isRenaming ? (
          <ViewNameInput name={view.name} onEnd={() => setRenamedId(undefined)} onRename={onRename} />
        ) : (
          <>
            <span className="max-w-40 truncate font-medium" title={view.name}>
              {view.name}
            </span>
            {children}
          </>
        )}
      </div>
      {canRename && !isRenaming && (
        <Button
          aria-label={`Edit ${view.name} view`}
          className="opacity-0 focus-visible:opacity-100 group-hover/tab:opacity-100"
          size="icon-lg"
          title={`Edit ${view.name} view`}
          variant="ghost"
          onClick={() => setRenamedId(view.id)}
        >
          <PencilIcon />
        </Button>
      )}
    </div>
  )
}

interface ViewNameInputProps {
  name: string
  onEnd: () => void
  onRename: (name: string) => void
}

/**
 * A rename ends in the blur handler alone. Enter and Escape note which of them was pressed and
 * then take the focus away, and a click elsewhere counts like Enter.
 */
function ViewNameInput({ name, onEnd, onRename }: ViewNameInputProps) {
  const [draft, setDraft] = useState(name)
  // A ref instead of state, because the blur handler runs within the call of blur(), before
  // another render, and would still see the old state.
  const isDropped = useRef(false)
  return (
    <input
      ref={takeKeyboardSelecting}
      aria-label={`Rename ${name} view`}
      className="w-28 min-w-16 bg-transparent font-medium outline-none"
      spellCheck={false}
      value={draft}
      onBlur={() => {
        // An empty or unchanged name ends the rename without a call of onRename: " Plan " for a
        // view named "Plan" is trimmed to the same name.
        const typed = draft.trim()
        if (!isDropped.current && typed !== '' && typed !== name) onRename(typed)
        onEnd()
      }}
      onChange={event => setDraft(event.target.value)}
      onKeyDown={event => {
        // Keeps the keys typed into the name from the key handlers of components further up.
        event.stopPropagation()
        // While an input method is composing, Enter and Escape belong to it and must not end the
        // rename.
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
        event.preventDefault()
        // Has to be set before blur(), whose handler reads it at once.
        isDropped.current = event.key === 'Escape'
        event.currentTarget.blur()
      }}
    />
  )
}

/**
 * Switching is open to everyone, while adding and deleting are offered only with canManageViews.
 * Deleting applies to the view that is shown, and isn't offered for one of type table.
 */
function ViewSwitcherMenu(props: ViewBarProps & { view: MultiTableView }) {
  const { canManageViews, view, views } = props
  const hasGrid = views.some(({ type }) => type === 'table')
  // A second view of type table isn't offered, while the other types stay addable however many
  // views of them there are. If nothing is left to add, the submenu is left out as well.
  const addable = ADDABLE_VIEW_TYPES.filter(type => type !== 'table' || !hasGrid)
  const label = canManageViews ? 'Switch view or add view' : 'Switch view'
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          aria-label={label}
          // The whole tab is pressed, not only its arrow.
          className="-mr-1 before:absolute before:inset-0"
          size="icon-xs"
          title={label}
          variant="ghost"
        >
          <ChevronDownIcon className="size-4" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="w-64" onKeyDown={event => event.stopPropagation()}>
        <DropdownMenuLabel>Switch view</DropdownMenuLabel>
        {views.map(({ id, name, type }) => {
          const Icon = VIEW_TYPE_ICONS[type]
          return (
            <DropdownMenuItem key={id} onSelect={() => props.onSelectView(id)}>
              <Icon />
              <span className="min-w-0 flex-1 truncate">{name}</span>
              {id === view.id && <CheckIcon aria-label="Shown" />}
            </DropdownMenuItem>
          )
        })}
        {canManageViews && addable.length > 0 && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuSub>
              <DropdownMenuSubTrigger>
                <PlusIcon />
                Add new view
              </DropdownMenuSubTrigger>
              <DropdownMenuSubContent className="w-48">
                {addable.map(type => {
                  const Icon = VIEW_TYPE_ICONS[type]
                  return (
                    <DropdownMenuItem key={type} onSelect={() => props.onCreateView(type)}>
                      <Icon />
                      {VIEW_TYPE_LABELS[type]}
                    </DropdownMenuItem>
                  )
                })}
              </DropdownMenuSubContent>
            </DropdownMenuSub>
          </>
        )}
        {canManageViews && view.type !== 'table' && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuItem variant="destructive" onSelect={() => props.onDeleteView(view.id)}>
              <Trash2Icon />
              Delete current view
            </DropdownMenuItem>
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
