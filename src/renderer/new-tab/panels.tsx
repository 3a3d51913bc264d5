import { CheckIcon } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import { AGENT_DRIVERS, type AgentDriverId } from '../../shared/agent-drivers.ts'
import type { AgentDriverOption } from '../agents/agent-choice.ts'
import { AgentSymbol } from '../controls/agent-symbol.tsx'
import { Button } from '../controls/button.tsx'
import { Checkbox } from '../controls/checkbox.tsx'
import { Input } from '../controls/input.tsx'
import { useFocusInList } from '../controls/use-focus-in-list.ts'
import { addCustomSearchSource } from '../tasks/web-search-sources.ts'
import { NEW_TAB_BLANK_ACTIONS } from './blank-actions.ts'
import type { WebSources } from './web-sources.ts'

/** What opens above the toolbar of the new-tab page. */

const rowClass =
  'focus-ring-inset flex min-h-8 w-full items-center gap-2.5 rounded-md px-2 py-1 text-left hover:bg-accent disabled:opacity-60 disabled:hover:bg-transparent [&>svg]:size-4 [&>svg]:shrink-0'

export function CreatePanel({ onClose, tabId }: { onClose: () => void; tabId: string }) {
  return (
    <>
      <h4 className="mb-1 px-2 font-medium">新建</h4>
      {NEW_TAB_BLANK_ACTIONS.map(({ description, icon: Icon, label, run }) => (
        <button
          key={label}
          type="button"
          className={rowClass}
          onClick={() => {
            onClose()
            run(tabId)
          }}
        >
          <Icon aria-hidden />
          {label}
          <span className="ml-auto text-muted-foreground text-xs">{description}</span>
        </button>
      ))}
      <p className="mt-1 border-t px-2 pt-2 text-muted-foreground text-xs">任务空间模板 · 即将推出</p>
    </>
  )
}

export function AccessPanel() {
  return (
    <div className="px-1">
      <h4 className="mb-1 font-medium">Full access</h4>
      <p className="text-muted-foreground">Agent 可以在当前工作区使用已连接的工具与本地环境。</p>
    </div>
  )
}

export function AgentPanel({
  chosen,
  drivers,
  onChoose,
}: {
  chosen: AgentDriverId
  drivers: readonly AgentDriverOption[]
  onChoose: (id: AgentDriverId) => void
}) {
  return drivers.map(({ id, installed, loginRequired }) => {
    let state: string | undefined
    if (!installed) state = '未安装'
    else if (loginRequired) state = '未登录'
    return (
      <button
        key={id}
        type="button"
        aria-pressed={id === chosen}
        className={rowClass}
        disabled={!installed}
        onClick={() => onChoose(id)}
      >
        <AgentSymbol driverId={id} />
        <span className="mr-auto">{AGENT_DRIVERS[id].product.name}</span>
        {state && <span className="text-muted-foreground text-xs">{state}</span>}
        {!state && id === chosen && <CheckIcon aria-hidden />}
      </button>
    )
  })
}

export function SourcesPanel({ web }: { web: WebSources }) {
  const idPrefix = useId()
  const [name, setName] = useState('')
  const [template, setTemplate] = useState('')
  const [error, setError] = useState<string>()
  const [isAdding, setAdding] = useState<boolean>()
  const focusInList = useFocusInList<HTMLUListElement>()

  function add(event: FormEvent) {
    event.preventDefault()
    const source = addCustomSearchSource(name, template)
    if (!source) {
      setError('请输入名称和包含 {{query}} 的 http(s) 搜索 URL。')
      return
    }
    web.add(source)
    setName('')
    setTemplate('')
    setError(undefined)
    setAdding(false)
  }

  return (
    <>
      <ul {...focusInList}>
        {web.sources.map(({ id, isCustom, label }) => (
          <li key={id} className="flex items-center">
            <label className={rowClass} htmlFor={idPrefix + id}>
              <Checkbox
                checked={web.chosen.includes(id)}
                id={idPrefix + id}
                onCheckedChange={() => web.toggle(id)}
              />
              <span className="min-w-0 truncate">{label}</span>
            </label>
            {isCustom && (
              <Button aria-label={`移除 ${label}`} size="sm" variant="ghost" onClick={() => web.remove(id)}>
                移除
              </Button>
            )}
          </li>
        ))}
      </ul>
      {isAdding ? (
        <form className="mt-2 flex flex-col gap-2 border-t pt-3" onSubmit={add}>
          <Input
            autoFocus
            aria-label="自定义搜索方式名称"
            placeholder="名称，例如 Reddit"
            value={name}
            onChange={event => setName(event.target.value)}
          />
          <Input
            aria-label="自定义搜索 URL"
            placeholder="https://docs.example.com/search?q={{query}}"
            value={template}
            onChange={event => setTemplate(event.target.value)}
          />
          {error && (
            <p className="text-destructive text-xs" role="alert">
              {error}
            </p>
          )}
          <div className="flex justify-end gap-2">
            <Button
              variant="ghost"
              onClick={() => {
                setError(undefined)
                setAdding(false)
              }}
            >
              取消
            </Button>
            <Button type="submit">添加</Button>
          </div>
        </form>
      ) : (
        <Button
          // Whoever is done with the form goes on here.
          autoFocus={isAdding === false}
          className="mt-1 w-full justify-start px-2"
          variant="ghost"
          onClick={() => setAdding(true)}
        >
          + 添加自定义搜索方式
        </Button>
      )}
      {!web.isDefault && (
        <Button className="mt-2 w-full" variant="outline" onClick={web.saveAsDefault}>
          设为默认
        </Button>
      )}
    </>
  )
}
