import { ArrowLeftIcon, ArrowRightIcon, RotateCwIcon } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, type RefObject, useState } from 'react'
import type { BrowserUpdate } from '../../shared/browser-records.ts'
import { logFailure } from '../base/log-failure.ts'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import { OpenChatButton } from '../surface/OpenChatButton.tsx'
import { LoadingBar } from './LoadingBar.tsx'

export interface BrowserToolbarProps {
  field: RefObject<HTMLInputElement | null>
  isLoading: boolean
  page: BrowserUpdate | undefined
  url: string
  onSubmit: (text: string) => void
}

/** Stands where other Tasks have their title. */
export function BrowserToolbar({ field, isLoading, onSubmit, page, url }: BrowserToolbarProps) {
  const ask = (call: (tabId: string) => Promise<void>) => () => {
    if (page) logFailure('The page did not follow.', call(page.tabId))
  }
  return (
    <header className="draglayer relative flex h-(--workspace-header-height) shrink-0 items-center gap-2 border-b pr-[calc(var(--window-controls-width)+0.5rem)] pl-(--workspace-header-inset)">
      <div className="flex shrink-0 gap-0.5 px-1">
        <ToolbarButton
          disabled={!page?.canGoBack}
          icon={<ArrowLeftIcon />}
          name="Go back"
          onClick={ask(window.browser.goBack)}
        />
        <ToolbarButton
          disabled={!page?.canGoForward}
          icon={<ArrowRightIcon />}
          name="Go forward"
          onClick={ask(window.browser.goForward)}
        />
        <ToolbarButton
          disabled={!page || isLoading}
          icon={<RotateCwIcon className={cn(isLoading && 'animate-spin')} />}
          name="Reload"
          onClick={ask(window.browser.reload)}
        />
      </div>
      <AddressField field={field} url={url} onSubmit={onSubmit} />
      <OpenChatButton />
      <LoadingBar isLoading={isLoading} />
    </header>
  )
}

function ToolbarButton({
  disabled,
  icon,
  name,
  onClick,
}: {
  disabled: boolean
  icon: ReactNode
  name: string
  onClick: () => void
}) {
  return (
    <Button
      aria-label={name}
      className="disabled:opacity-40"
      disabled={disabled}
      size="icon-sm"
      title={name}
      variant="ghost"
      onClick={onClick}
    >
      {icon}
    </Button>
  )
}

/** Shows where the page is, until the user writes something else. */
function AddressField({ field, onSubmit, url }: Pick<BrowserToolbarProps, 'field' | 'onSubmit' | 'url'>) {
  const [typed, setTyped] = useState<string>()
  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // The key code is that of keys which an input method takes for itself.
    if (event.nativeEvent.isComposing || event.keyCode === 229) return
    if (event.key === 'Enter') {
      event.preventDefault()
      onSubmit(event.currentTarget.value)
    } else if (event.key !== 'Escape') return
    setTyped(undefined)
    event.currentTarget.blur()
  }

  return (
    <input
      ref={field}
      aria-label="Browser address"
      autoCapitalize="off"
      autoComplete="off"
      autoCorrect="off"
      className="h-7 min-w-0 flex-1 rounded-md border border-transparent bg-muted px-3 outline-none transition-colors duration-100 placeholder:text-muted-foreground hover:bg-accent focus:border-ring focus:bg-background"
      dir="ltr"
      placeholder="Enter URL or search..."
      spellCheck={false}
      type="text"
      value={typed ?? url}
      onBlur={() => setTyped(undefined)}
      onChange={event => setTyped(event.target.value)}
      onFocus={event => event.target.select()}
      onKeyDown={handleKey}
      // The press that brings the focus would end the selection again.
      onMouseDown={event => {
        if (document.activeElement === event.currentTarget) return
        event.preventDefault()
        event.currentTarget.focus()
      }}
    />
  )
}
