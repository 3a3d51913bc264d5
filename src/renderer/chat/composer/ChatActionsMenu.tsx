/*
 * Puts a chat's skills and its run mode behind one button, as a menu with lists that fold out in
 * place. The expanded state names at most one list, so opening one closes the other. Skills are
 * asked for when their list unfolds, and a chosen name goes to onPickSkill. The mode list only
 * informs: no handler hangs on its items.
 */
import {
  CheckIcon,
  ChevronDownIcon,
  ShieldCheckIcon,
  SlidersHorizontalIcon,
  WandSparklesIcon,
} from 'lucide-react'
import { useState } from 'react'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { Collapsible, CollapsibleContent } from '../../controls/collapsible.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import { skillLabel } from '../messages/skills.ts'
import type { Skills } from './use-skills.ts'

/** Runs always have full access; the others tell what it is an alternative to. */
const MODES = ['Ask for approval', 'Approve for me', 'Full access']
/**
 * Has to match an entry of MODES word for word, or no item is checked and all are disabled. As it
 * stands the first two items are disabled and the third is checked; choosing that one changes
 * nothing.
 */
const CURRENT_MODE = 'Full access'

export interface ChatActionsMenuProps {
  /** Absent where the agent has none. */
  skills: Skills | undefined
  /**
   * Decides where the focus goes when the menu closes with a choice on record.
   */
  onChosen: () => void
  onPickSkill: (name: string) => void
}

/**
 * An empty skills list differs from an absent one. Absent, the whole entry is gone; empty, it
 * unfolds to one disabled row with errorText or, failing that, a fixed text.
 */
export function ChatActionsMenu({ onChosen, onPickSkill, skills }: ChatActionsMenuProps) {
  // Undefined while both lists are folded.
  const [expanded, setExpanded] = useState<'mode' | 'skills'>()
  const [hasChosen, setHasChosen] = useState(false)
  // Makes the select handler for the row that heads a list. Cancelling the event keeps the menu
  // open, so that the list can unfold in it.
  const toggle = (list: 'mode' | 'skills') => (event: Event) => {
    event.preventDefault()
    // Loads on unfolding, not on folding: with expanded at 'mode' or undefined the skills are
    // loaded, with 'skills' the list just closes.
    if (list === 'skills' && expanded !== list) skills?.load()
    setExpanded(expanded === list ? undefined : list)
  }
  return (
    <DropdownMenu
      onOpenChange={() => {
        // Runs on opening and closing alike, so the menu starts with both lists folded.
        setExpanded(undefined)
        setHasChosen(false)
      }}
    >
      <DropdownMenuTrigger asChild>
        <Button
          aria-label="Chat actions"
          className="text-muted-foreground"
          size="icon"
          title="Chat actions"
          variant="ghost"
        >
          <SlidersHorizontalIcon />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="start"
        className="w-[237px]"
        side="top"
        onCloseAutoFocus={event => {
          // Without a recorded choice, as after Escape, the default stands and the focus returns
          // to the trigger. With one, the default has to be cancelled, or it would compete with
          // the place where onChosen puts the focus.
          if (!hasChosen) return
          event.preventDefault()
          onChosen()
        }}
      >
        {skills && (
          <Collapsible open={expanded === 'skills'}>
            <DropdownMenuItem aria-expanded={expanded === 'skills'} onSelect={toggle('skills')}>
              <WandSparklesIcon />
              <span className="flex-1">Use skill</span>
              <Chevron isOpen={expanded === 'skills'} />
            </DropdownMenuItem>
            <CollapsibleContent>
              <DropdownMenuGroup aria-label="Skills" className="max-h-40 overflow-y-auto">
                {skills.commands.map(({ description, name }) => (
                  <DropdownMenuItem
                    key={name}
                    className="pl-8"
                    title={description}
                    onSelect={() => {
                      // The event isn't cancelled here, unlike in toggle, so picking a skill
                      // closes the menu.
                      setHasChosen(true)
                      onPickSkill(name)
                    }}
                  >
                    <span className="truncate">{skillLabel(name)}</span>
                  </DropdownMenuItem>
                ))}
                {skills.commands.length === 0 && (
                  <DropdownMenuItem disabled className="pl-8">
                    {skills.errorText ?? 'No skills available'}
                  </DropdownMenuItem>
                )}
              </DropdownMenuGroup>
            </CollapsibleContent>
          </Collapsible>
        )}
        <Collapsible open={expanded === 'mode'}>
          <DropdownMenuItem
            aria-expanded={expanded === 'mode'}
            aria-label={`Mode: ${CURRENT_MODE}`}
            onSelect={toggle('mode')}
          >
            <ShieldCheckIcon />
            <span className="flex-1">Mode</span>
            <span className="text-muted-foreground text-xs">{CURRENT_MODE}</span>
            <Chevron isOpen={expanded === 'mode'} />
          </DropdownMenuItem>
          <CollapsibleContent>
            <DropdownMenuGroup aria-label="Modes">
              {MODES.map(mode => (
                <DropdownMenuItem
                  key={mode}
                  aria-checked={mode === CURRENT_MODE}
                  className="pl-8"
                  disabled={mode !== CURRENT_MODE}
                  role="menuitemradio"
                >
                  <span className="flex-1">{mode}</span>
                  {mode === CURRENT_MODE && <CheckIcon />}
                </DropdownMenuItem>
              ))}
            </DropdownMenuGroup>
          </CollapsibleContent>
        </Collapsible>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function Chevron({ isOpen }: { isOpen: boolean }) {
  return <ChevronDownIcon className={cn('size-3.5 transition-transform', isOpen && 'rotate-180')} />
}
