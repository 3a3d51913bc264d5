import { CheckIcon } from 'lucide-react'
import { useState } from 'react'
import { DEFAULT_REASONING_EFFORT } from '../../../shared/agent-drivers.ts'
import {
  effortOptionsForModel,
  findSelectedModel,
  REASONING_EFFORT_OPTIONS,
} from '../../agents/agent-choice.ts'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuTrigger,
} from '../../controls/dropdown-menu.tsx'
import type { AgentChoiceProps } from './AgentModelPicker.tsx'

/** How long the agent thinks. Nothing for an agent or a model that can't be told. */
export function ReasoningEffortPicker({ chat, controller, onChosen }: AgentChoiceProps) {
  const { modelCatalogs, reasoningEffort: current = DEFAULT_REASONING_EFFORT, selectedDriverId } = chat
  const [hasChosen, setHasChosen] = useState(false)
  const model = findSelectedModel(modelCatalogs, selectedDriverId, chat.selectedModel)
  const options = effortOptionsForModel(model, selectedDriverId)
  if (options.length === 0) return null
  const { label, strength } = REASONING_EFFORT_OPTIONS.find(({ id }) => id === current)!
  return (
    <DropdownMenu onOpenChange={open => open && setHasChosen(false)}>
      <DropdownMenuTrigger asChild>
        <Button
          aria-label={`Reasoning effort: ${label}`}
          className="text-muted-foreground"
          size="icon"
          title={`Reasoning effort: ${label}`}
          variant="ghost"
        >
          <SignalBars strength={strength} />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="end"
        className="w-44"
        side="top"
        onCloseAutoFocus={event => {
          if (!hasChosen) return
          event.preventDefault()
          onChosen()
        }}
      >
        <DropdownMenuLabel>Reasoning effort</DropdownMenuLabel>
        {options.map(option => (
          <DropdownMenuItem
            key={option.id}
            aria-checked={option.id === current}
            role="menuitemradio"
            onSelect={() => {
              setHasChosen(true)
              controller.selectReasoningEffort(option.id)
            }}
          >
            <SignalBars strength={option.strength} />
            <span className="flex-1">{option.label}</span>
            {option.id === current && <CheckIcon />}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

const BARS = [1, 2, 3, 4, 5]

function SignalBars({ strength }: { strength: number }) {
  return (
    <svg aria-hidden="true" className="size-4" fill="currentColor" viewBox="0 0 16 16">
      {BARS.map(bar => (
        <rect
          key={bar}
          className={cn(bar > strength && 'opacity-25')}
          height={2 + bar * 2}
          rx="0.75"
          width="1.75"
          x={bar * 3 - 2.4}
          y={12 - bar * 2}
        />
      ))}
    </svg>
  )
}
