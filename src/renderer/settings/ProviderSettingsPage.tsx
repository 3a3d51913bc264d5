/*
 * Lets the user choose the agent for new chats, a model for each agent and a shared reasoning
 * effort. What is installed and which models exist comes from the snapshot of agentDirectory,
 * which is loaded on mount and again on Rescan. The choices are read from storage once, kept in
 * React state for display, and written back by each handler as it updates that state. The rows and
 * menus below the page hold no choices themselves; they report ids upwards and show what comes
 * back down.
 */
import { ChevronDownIcon, RefreshCwIcon } from 'lucide-react'
import { type ReactNode, useEffect, useId, useState } from 'react'
import {
  type AgentModelCatalog,
  type ModelCatalogEntry,
  REASONING_EFFORTS,
  type ReasoningEffort,
} from '../../shared/agent-drivers.ts'
import {
  type AgentDriverOption,
  driverAvailabilityBadge,
  fallbackInstalledDriver,
  findSelectedModel,
  isAgentDriverId,
  modelDisplayLabel,
  readCodexReasoningEffort,
  readDefaultAgentDriver,
  readModelSelectionByDriver,
  writeCodexReasoningEffort,
  writeDefaultAgentDriver,
  writeModelSelectionByDriver,
} from '../agents/agent-choice.ts'
import { agentDirectory } from '../agents/agent-directory.ts'
import { useStoreValue } from '../base/value-store.ts'
import { AgentSymbol } from '../controls/agent-symbol.tsx'
import { Badge } from '../controls/badge.tsx'
import { Button } from '../controls/button.tsx'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '../controls/dropdown-menu.tsx'
import { RadioGroup, RadioGroupItem } from '../controls/radio-group.tsx'
import { Spinner } from '../controls/spinner.tsx'
import {
  PRODUCTS_WITH_EFFORT,
  PROVIDER_OPTIONS,
  providerStateLabel,
  REASONING_EFFORT_LABELS,
} from './providers.ts'
import { SettingsHeader, SettingsRow, SettingsSection } from './SettingsRow.tsx'

/** What new chats start with: the agent, the model that each runs with, and the effort. */
export function ProviderSettingsPage() {
  const { drivers, modelCatalogs } = useStoreValue(agentDirectory.snapshot)
  const [isScanning, setScanning] = useState(false)
  // The reader functions are passed, not called, so that React runs them for the first render
  // only. A later change made elsewhere doesn't show here by itself.
  const [chosen, setChosen] = useState(readDefaultAgentDriver)
  const [models, setModels] = useState(readModelSelectionByDriver)
  const [effort, setEffort] = useState(readCodexReasoningEffort)
  // The void makes the effect return undefined; React would otherwise take the returned promise
  // for a cleanup function.
  useEffect(() => void agentDirectory.load(), [])

  async function rescan() {
    // Disables the Rescan button, so that a second scan can't be started from it while this one
    // runs. Unlike the load on mount, this one passes refresh: true.
    setScanning(true)
    await agentDirectory.load({ refresh: true })
    setScanning(false)
  }

  function chooseDefault(driverId: string) {
    // The radio group hands over a plain string. The check narrows it to a known driver id before
    // it reaches state or storage.
    if (!isAgentDriverId(driverId)) return
    // This is the user's wish, which may differ from the radio that is marked: the group shows
    // fallbackInstalledDriver of it, with 'codex' standing in when nothing is chosen. The fallback
    // is for display and is not written to storage, so the stored choice outlasts it.
    setChosen(driverId)
    writeDefaultAgentDriver(driverId)
  }

  function chooseModel(driverId: string, modelId: string) {
    // Read again: a chat may have changed another agent's meanwhile.
    const selection = { ...readModelSelectionByDriver(), [driverId]: modelId }
    // The whole map goes into state, not just the new id, so the other rows also catch up with
    // what was read again. With { codex: 'a' } stored, choosing 'b' for codex gives { codex: 'b' }
    // and leaves the entries of other agents as they were.
    setModels(selection)
    writeModelSelectionByDriver(selection)
  }

  return (
    <>
      <SettingsHeader title="Provider">
        <Button disabled={isScanning} variant="outline" onClick={rescan}>
          {isScanning ? <Spinner aria-hidden /> : <RefreshCwIcon />}
          Rescan
        </Button>
      </SettingsHeader>
      <SettingsSection heading="Default provider">
        <RadioGroup
          aria-label="Start new chats with"
          className="gap-0 divide-y divide-border/60"
          value={fallbackInstalledDriver(chosen ?? 'codex', drivers)}
          onValueChange={chooseDefault}
        >
          {drivers.map(driver => (
            <ProviderRow
              key={driver.id}
              catalogs={modelCatalogs}
              driver={driver}
              modelId={models[driver.id]}
              onChooseDefault={() => chooseDefault(driver.id)}
              onChooseModel={modelId => chooseModel(driver.id, modelId)}
            />
          ))}
        </RadioGroup>
        <SettingsRow
          description={`Applies to ${PRODUCTS_WITH_EFFORT}. Models that do not support this level use their default effort.`}
          label="Shared reasoning effort"
        >
          <ReasoningEffortMenu
            value={effort}
            onSelect={next => {
              // State first, so that the menu shows the new level at once, then storage, so that
              // it is there on the next mount.
              setEffort(next)
              writeCodexReasoningEffort(next)
            }}
          />
        </SettingsRow>
      </SettingsSection>
    </>
  )
}

interface ProviderRowProps {
  catalogs: readonly AgentModelCatalog[]
  driver: AgentDriverOption
  /**
   * Undefined when no model has been chosen for this driver; the lookups in the model menu take it
   * as it is.
   */
  modelId: string | undefined
  onChooseDefault: () => void
  onChooseModel: (modelId: string) => void
}

/**
 * The radio and the wide button beside it do the same thing. The button only enlarges the target
 * for the mouse: its tabIndex of -1 keeps it out of the tab order, so keyboard users meet one
 * control per agent. An agent that isn't installed has both disabled and gets no model menu. A
 * configuration error takes the place of the description and turns the badge red.
 */
function ProviderRow({ catalogs, driver, modelId, onChooseDefault, onChooseModel }: ProviderRowProps) {
  const { id, installed, status } = driver
  const { description, name, productIcon } = PROVIDER_OPTIONS[id]
  // A missing catalog and an empty one both give []. The row then tells two cases apart by the
  // full list: no catalogs at all reads as "Loading models…", while catalogs without models for
  // this driver read as "No models available".
  const models = catalogs.find(catalog => catalog.driverId === id)?.models ?? []
  const textId = useId()
  return (
    <div className="flex min-h-16 flex-wrap items-center gap-x-3 gap-y-1 px-4 py-2.5">
      <RadioGroupItem
        aria-describedby={textId}
        aria-label={`Start new chats with ${name}`}
        disabled={!installed}
        value={id}
      />
      <button
        type="button"
        aria-label={`Set ${name} as the default for new chats`}
        className="focus-ring flex min-w-48 flex-1 items-center gap-3 rounded-md text-left disabled:opacity-60"
        disabled={!installed}
        tabIndex={-1}
        onClick={onChooseDefault}
      >
        <span className="flex size-7 shrink-0" data-product-icon={productIcon}>
          <AgentSymbol className="size-7" driverId={id} />
        </span>
        <span className="min-w-0" id={textId}>
          <span className="flex flex-wrap items-center gap-x-2 font-medium">
            {name}
            <Badge variant={status?.configurationError ? 'destructive' : 'outline'}>
              {providerStateLabel(status)}
            </Badge>
          </span>
          <span className="block text-muted-foreground text-xs leading-4">
            {status?.configurationError ?? description}
          </span>
        </span>
      </button>
      {installed && models.length > 0 && (
        <ProviderModelMenu
          catalogs={catalogs}
          driver={driver}
          modelId={modelId}
          models={models}
          onSelect={onChooseModel}
        />
      )}
      {installed && models.length === 0 && (
        <span className="text-muted-foreground text-xs">
          {catalogs.length > 0 ? 'No models available' : 'Loading models…'}
        </span>
      )}
    </div>
  )
}

/**
 * Opening the menu asks agentDirectory for fresh models without waiting for them. The options come
 * from props, so new ones appear when the page renders again with another snapshot.
 */
function ProviderModelMenu({
  catalogs,
  driver,
  modelId,
  models,
  onSelect,
}: {
  catalogs: readonly AgentModelCatalog[]
  driver: AgentDriverOption
  modelId: string | undefined
  models: readonly ModelCatalogEntry[]
  onSelect: (modelId: string) => void
}) {
  const { name } = PROVIDER_OPTIONS[driver.id]
  const label = modelDisplayLabel(catalogs, driver.id, modelId)
  // Two kinds matter here: 'blocked' disables the menu, and 'unverified' leaves it usable but puts
  // its label as a notice under the heading. With another kind the menu opens without a notice.
  const availability = driverAvailabilityBadge(
    catalogs.find(catalog => catalog.driverId === driver.id),
    driver,
  )
  return (
    <ChoiceMenu
      className="w-[237px]"
      disabled={availability.kind === 'blocked'}
      heading="Model"
      label={
        <>
          <AgentSymbol className="size-3" driverId={driver.id} />
          <span className="max-w-36 truncate" title={label}>
            {label}
          </span>
        </>
      }
      name={`${name} models`}
      notice={availability.kind === 'unverified' ? availability.label : undefined}
      options={models.map(({ displayName, id }) => ({ id, label: displayName }))}
      triggerName={`${name} model: ${label}`}
      value={findSelectedModel(catalogs, driver.id, modelId)?.id}
      onOpen={() => void agentDirectory.refreshModels()}
      onSelect={onSelect}
    />
  )
}

/**
 * ChoiceMenu deals in plain strings. The cast back to ReasoningEffort holds because the options
 * are built from REASONING_EFFORTS and nothing else.
 */
function ReasoningEffortMenu({
  onSelect,
  value,
}: {
  onSelect: (effort: ReasoningEffort) => void
  value: ReasoningEffort
}) {
  return (
    <ChoiceMenu
      heading="Reasoning effort"
      label={REASONING_EFFORT_LABELS[value]}
      name="Reasoning effort"
      options={REASONING_EFFORTS.map(id => ({ id, label: REASONING_EFFORT_LABELS[id] }))}
      triggerName={`Shared reasoning effort: ${REASONING_EFFORT_LABELS[value]}`}
      value={value}
      onSelect={effort => onSelect(effort as ReasoningEffort)}
    />
  )
}

interface ChoiceMenuProps {
  className?: string
  disabled?: boolean
  heading: string
  label: ReactNode
  name: string
  notice?: string
  /**
   * Called on opening only; the menu's closing is filtered out.
   */
  onOpen?: () => void
  onSelect: (id: string) => void
  options: readonly { id: string; label: string }[]
  /**
   * The accessible name of the button, which replaces its visible label for screen readers. It
   * must therefore include the current choice, as in "Shared reasoning effort: …".
   */
  triggerName: string
  /**
   * Must equal the id of an option for that one to be marked; undefined marks none.
   */
  value: string | undefined
}

/** One of several, chosen from a quiet button at the end of a row. */
function ChoiceMenu(props: ChoiceMenuProps) {
  // Not modal, so the rest of the page can still be scrolled and clicked while the menu is open.
  return (
    <DropdownMenu modal={false} onOpenChange={open => open && props.onOpen?.()}>
      <DropdownMenuTrigger asChild disabled={props.disabled}>
        <Button aria-label={props.triggerName} className="-mr-3" variant="ghost">
          {props.label}
          <ChevronDownIcon className="size-3.5 text-muted-foreground" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className={props.className} sideOffset={6}>
        <DropdownMenuRadioGroup aria-label={props.name} value={props.value} onValueChange={props.onSelect}>
          <DropdownMenuLabel>{props.heading}</DropdownMenuLabel>
          {props.notice && (
            <DropdownMenuLabel className="font-normal text-muted-foreground">
              {props.notice}
            </DropdownMenuLabel>
          )}
          {props.options.map(({ id, label }) => (
            <DropdownMenuRadioItem key={id} title={label} value={id}>
              <span className="truncate">{label}</span>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
