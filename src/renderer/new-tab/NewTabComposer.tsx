import { ArrowUpIcon, BotIcon, GlobeIcon, MicIcon, PlusIcon, ShieldCheckIcon } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import {
  AGENT_DRIVERS,
  type AgentDriverId,
  PROGRAM_AGENT_IDS,
  productNames,
} from '../../shared/agent-drivers.ts'
import {
  fallbackInstalledDriver,
  onDefaultDriverChange,
  readDefaultAgentDriver,
} from '../agents/agent-choice.ts'
import { agentDirectory } from '../agents/agent-directory.ts'
import { trackWebSearchPerformed } from '../base/analytics.ts'
import { useTakesLetters } from '../base/keyboard.ts'
import { useStoreValue } from '../base/value-store.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { Button } from '../controls/button.tsx'
import { Popover, PopoverAnchor, PopoverContent } from '../controls/popover.tsx'
import { toast } from '../controls/toast.tsx'
import { parseTypedAddress } from '../new-task/index.ts'
import { searchUrlsForQuery } from '../tasks/web-search-sources.ts'
import { AccessPanel, AgentPanel, CreatePanel, SourcesPanel } from './panels.tsx'
import { sourcesLabel, useWebSources } from './web-sources.ts'

type Mode = 'agent' | 'search'
type Panel = 'access' | 'create' | 'settings'

const MAX_TITLE_LENGTH = 48

/** Begins a chat or opens the web, in the place of the page that it stands on. */
export function NewTabComposer({ active, tabId }: { active: boolean; tabId: string }) {
  const [text, setText] = useState('')
  const [mode, setMode] = useState<Mode>('agent')
  const [panel, setPanel] = useState<Panel>()
  const [chosenDriver, setChosenDriver] = useState<AgentDriverId>(() => readDefaultAgentDriver() ?? 'codex')
  const { checking, drivers } = useStoreValue(agentDirectory.snapshot)
  const web = useWebSources()
  const field = useRef<HTMLTextAreaElement>(null)
  const toolbar = useRef<HTMLDivElement>(null)
  useEffect(() => void agentDirectory.load(), [])
  useEffect(() => onDefaultDriverChange(setChosenDriver), [])
  useTakesLetters(active, {
    element: () => field.current,
    focus: () => field.current?.focus({ preventScroll: true }),
  })

  const driverId = fallbackInstalledDriver(chosenDriver, drivers)
  const isInstalled = drivers.some(driver => driver.id === driverId && driver.installed)
  const typed = text.trim()
  const address = mode === 'search' ? parseTypedAddress(typed) : null
  const canSubmit = typed !== '' && (mode === 'search' || (!checking && isInstalled))

  function toggle(next: Panel) {
    setPanel(panel === next ? undefined : next)
  }

  function choose(change: () => void) {
    change()
    setPanel(undefined)
    field.current?.focus()
  }

  function submit() {
    if (typed === '') return
    const event = 'corvana:workspace-tab-transform'
    if (mode === 'agent') {
      if (checking) toast.warning('正在检查 Provider 可用性，请稍候。')
      else if (!isInstalled) toast.warning(`请先安装 ${productNames(PROGRAM_AGENT_IDS, ' 或 ')} 再开始任务。`)
      else {
        const chat = { agentDriverId: driverId, agentInitialPrompt: typed, title: typed }
        sendWindowEvent(event, { ...chat, kind: 'agent', tabId })
      }
      return
    }
    if (address) {
      sendWindowEvent(event, { kind: 'browser', tabId, title: new URL(address).host, url: address })
      return
    }
    trackWebSearchPerformed(web.chosen)
    const [page, ...others] = searchUrlsForQuery(typed, web.chosen)
    if (!page) return
    if (others.length > 0) {
      sendWindowEvent('corvana:workspace-create-research-group', {
        query: typed,
        sourceIds: [...web.chosen],
        tabId,
      })
      return
    }
    const title = `${page.label}: ${typed.slice(0, MAX_TITLE_LENGTH)}`
    sendWindowEvent(event, { kind: 'browser', tabId, title, url: page.url })
  }

  function handleKey(event: KeyboardEvent) {
    // An input method takes the key to end its composition; older ones only say so by the code.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing || event.keyCode === 229)
      return
    event.preventDefault()
    submit()
  }

  let placeholder = '输入关键词或网站地址…'
  if (mode === 'agent') placeholder = checking ? '正在检查 Provider 可用性…' : '告诉我你想完成什么…'
  let action = '开始网页搜索'
  if (mode === 'agent') action = '开始 Agent 会话'
  else if (address) action = '打开网站'
  const sources = sourcesLabel(web.sources, web.chosen)
  const panelNames: Record<Panel, string> = {
    access: 'Full access 权限设置',
    create: '新建内容或工具',
    settings: mode === 'search' ? '浏览器搜索方式' : 'Agent 运行设置',
  }

  return (
    <Popover open={panel !== undefined} onOpenChange={open => !open && setPanel(undefined)}>
      <div className="rounded-xl border bg-background shadow-raised focus-within:border-ring">
        <p className="px-3 pt-2 text-muted-foreground text-xs">当前工作区 · 本地</p>
        <textarea
          ref={field}
          aria-label={mode === 'search' ? '搜索关键词' : 'Agent 任务'}
          className="block max-h-40 w-full resize-none bg-transparent px-3 py-1.5 outline-none [field-sizing:content]"
          dir="auto"
          placeholder={placeholder}
          rows={2}
          value={text}
          onChange={event => setText(event.target.value)}
          onKeyDown={handleKey}
        />
        {mode === 'search' && typed !== '' && (
          <p className="truncate px-3 pb-1 text-muted-foreground text-xs">
            {address && `将打开 ${new URL(address).host}`}
            {!address && web.chosen.length === 1 && `将在 ${sources} 中搜索`}
            {!address && web.chosen.length > 1 && `将新建搜索分组，并打开 ${web.chosen.length} 个网页`}
          </p>
        )}
        <PopoverAnchor asChild>
          <div ref={toolbar} className="flex flex-wrap items-center gap-1 p-1.5">
            <Button
              aria-expanded={panel === 'create'}
              aria-label={panelNames.create}
              size="icon"
              title={panelNames.create}
              variant="ghost"
              onClick={() => toggle('create')}
            >
              <PlusIcon />
            </Button>
            <div className="flex rounded-md bg-muted p-0.5">
              <ModeButton isChosen={mode === 'agent'} onChoose={() => choose(() => setMode('agent'))}>
                <BotIcon />
                Agent
              </ModeButton>
              <ModeButton isChosen={mode === 'search'} onChoose={() => choose(() => setMode('search'))}>
                <GlobeIcon />
                Browser
              </ModeButton>
            </div>
            <Button
              aria-expanded={panel === 'settings'}
              aria-label={panelNames.settings}
              className="min-w-0 max-w-48"
              variant="ghost"
              onClick={() => toggle('settings')}
            >
              <span className="truncate">
                {mode === 'search' ? sources : AGENT_DRIVERS[driverId].product.name}
              </span>
            </Button>
            <span className="ml-auto" />
            {mode === 'agent' && (
              <Button
                aria-expanded={panel === 'access'}
                aria-label={panelNames.access}
                variant="ghost"
                onClick={() => toggle('access')}
              >
                <ShieldCheckIcon />
                Full access
              </Button>
            )}
            {typed === '' ? (
              <Button
                aria-disabled
                aria-label="语音输入（即将推出）"
                className="pointer-events-auto!"
                size="icon"
                title="语音输入即将推出"
                variant="ghost"
              >
                <MicIcon />
              </Button>
            ) : (
              <Button aria-label={action} disabled={!canSubmit} size="icon" title={action} onClick={submit}>
                <ArrowUpIcon />
              </Button>
            )}
          </div>
        </PopoverAnchor>
      </div>
      <PopoverContent
        align="start"
        aria-label={panel && panelNames[panel]}
        className="w-80"
        lang="zh"
        side="top"
        onInteractOutside={event => {
          // Its buttons open and close the panels themselves.
          if (toolbar.current?.contains(event.target as Node)) event.preventDefault()
        }}
      >
        {panel === 'create' && <CreatePanel tabId={tabId} onClose={() => setPanel(undefined)} />}
        {panel === 'access' && <AccessPanel />}
        {panel === 'settings' && mode === 'search' && <SourcesPanel web={web} />}
        {panel === 'settings' && mode === 'agent' && (
          <AgentPanel
            chosen={driverId}
            drivers={drivers}
            onChoose={id => choose(() => setChosenDriver(id))}
          />
        )}
      </PopoverContent>
    </Popover>
  )
}

function ModeButton({
  children,
  isChosen,
  onChoose,
}: {
  children: ReactNode
  isChosen: boolean
  onChoose: () => void
}) {
  return (
    <Button
      aria-pressed={isChosen}
      className="aria-pressed:bg-background aria-pressed:shadow-raised"
      size="sm"
      variant="ghost"
      onClick={onChoose}
    >
      {children}
    </Button>
  )
}
