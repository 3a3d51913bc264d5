/*
 * Lists the kinds of Task that can be started and sends back the one chosen. Each opening arrives
 * as an event with its options and a requestId; the options are narrowed to known kinds, drawn,
 * and the height of the result is reported under that requestId. The listeners live as long as the
 * page, while the list itself is made anew for each opening. Choosing a row, pressing Escape or
 * clicking outside the dialog ends it.
 */
import { SparklesIcon } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isTaskKind, type TabKind } from '../../shared/tasks/task-kinds.ts'
import type { CommandDialogOption } from '../../shared/window-records.ts'
import { Command, CommandGroup, CommandItem, CommandList } from '../controls/command.tsx'
import { Input } from '../controls/input.tsx'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'
import { closing, unanswered, useEarlyKeys, useTransparentPage } from './window-page.ts'

const { browser } = window

/**
 * An option whose kind has passed isTaskKind, so that it can index TASK_KIND_LOOKS.
 */
type KnownOption = CommandDialogOption & { kind: TabKind }

/** One row a kind: the first one's place, the last one's words. */
export function knownOptions(options: readonly CommandDialogOption[]): KnownOption[] {
  // Setting a key again in a Map keeps its place and replaces its value: kinds a, b, a give the
  // second a, then b. Rows use the kind as their React key, so duplicates must be gone before
  // drawing.
  const byKind = new Map(options.map(option => [option.kind, option]))
  // Kinds this page doesn't know are dropped without a message, so the list may be shorter than
  // what was sent, or empty.
  return [...byKind.values()].filter((option): option is KnownOption => isTaskKind(option.kind))
}

function close() {
  unanswered(closing(browser.closeCommandDialog()))
}

/** The kinds of Task, to begin a new one. */
export function CommandDialogWindow() {
  useTransparentPage()
  useEarlyKeys()
  // Options and requestId sit in one state so that they change in the same render. Otherwise a
  // height could be measured for one opening with the rows of another. No requestId means nothing
  // has been opened yet.
  const [shown, setShown] = useState<{ options: KnownOption[]; requestId?: number }>({ options: [] })
  const dialog = useRef<HTMLDivElement>(null)
  const { options, requestId } = shown

  useEffect(() => {
    const stop = browser.onCommandDialogOpen(request =>
      setShown({ options: knownOptions(request.options), requestId: request.requestId }),
    )
    // Escape during text composition belongs to the input method, which uses it to drop the
    // unfinished text, so it must not close the dialog.
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.isComposing) close()
    }
    // The page is larger than the dialog it holds, so a press on the rest of it counts as outside.
    const closeOutside = (event: MouseEvent) => {
      if (!dialog.current?.contains(event.target as Node)) close()
    }
    document.addEventListener('keydown', closeOnEscape)
    document.addEventListener('mousedown', closeOutside)
    return () => {
      stop()
      document.removeEventListener('keydown', closeOnEscape)
      document.removeEventListener('mousedown', closeOutside)
    }
  }, [])
  // A layout effect runs when the new rows are in the DOM but before they are painted, so the
  // height belongs to this opening. It is rounded up, 243.2 to 244, so that no part of a pixel is
  // cut off. Since it depends on requestId alone, an opening with the same options still reports
  // once.
  useLayoutEffect(() => {
    if (requestId === undefined || !dialog.current) return
    browser.commandDialogContentReady(requestId, Math.ceil(dialog.current.getBoundingClientRect().height))
  }, [requestId])

  return (
    <main aria-label="New tab">
      <div ref={dialog} aria-label="New tab" className="h-fit max-h-[500px] overflow-hidden" role="dialog">
        {/* A new one for each opening: it begins at its first row, with the keyboard in its field. */}
        <Command
          key={requestId}
          className="h-fit max-h-[500px] rounded-xl border"
          label="New tab"
          shouldFilter={false}
        >
          <div className="flex h-11 shrink-0 items-center gap-2.5 border-b px-4">
            <SparklesIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
            <Input
              autoFocus
              aria-expanded
              aria-label="AI chat input"
              className="h-full border-0 bg-transparent px-0 outline-none"
              placeholder="Ask AI to help you start a new tab…"
              role="combobox"
            />
          </div>
          <CommandList className="max-h-[454px]">
            <CommandGroup>
              {options.map(({ description, kind, label }) => {
                const Icon = TASK_KIND_LOOKS[kind].icon
                return (
                  <CommandItem
                    key={kind}
                    className="h-12 gap-3"
                    value={`${label} ${description}`}
                    onSelect={() => unanswered(closing(browser.selectCommandDialog(kind)))}
                  >
                    <span className="flex size-7 shrink-0 items-center justify-center rounded-md border bg-background">
                      <Icon aria-hidden />
                    </span>
                    <span className="min-w-0">
                      <span className="block truncate font-medium">{label}</span>
                      <span className="block truncate text-muted-foreground text-xs">{description}</span>
                    </span>
                  </CommandItem>
                )
              })}
            </CommandGroup>
          </CommandList>
        </Command>
      </div>
    </main>
  )
}
