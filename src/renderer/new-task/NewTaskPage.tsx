import { ArrowLeftIcon, ArrowRightIcon, RotateCwIcon } from 'lucide-react'
import { useState } from 'react'
import { NewChatComposer } from '../chat/index.ts'
import { BrandLogo } from '../controls/brand-logo.tsx'
import type { StartPageProps } from '../surface/surface-props.ts'
import { defaultSearchSourceIds, saveDefaultSearchSources } from '../tasks/web-search-sources.ts'
import { QuickActions } from './QuickActions.tsx'
import { requestNewTaskResource } from './request-task.ts'
import { SearchField } from './SearchField.tsx'
import { SearchSettings } from './SearchSettings.tsx'
import { readNewTaskSearchScopes, saveNewTaskSearchScopes } from './search-scopes.ts'

/** Where work begins: a site, a search, a Task of any kind, or a request to an agent. */
export function NewTaskPage({ workspacePath }: StartPageProps) {
  const [scopes, setScopes] = useState(readNewTaskSearchScopes)
  const [sourceId, setSourceId] = useState(() => defaultSearchSourceIds()[0]!)
  return (
    <section
      aria-label="New task"
      className="flex min-h-0 flex-1 flex-col"
      data-layout="studio"
      data-workspace-solid-white-page="true"
    >
      <header className="draglayer flex h-(--workspace-header-height) shrink-0 items-center gap-2 border-b pr-[calc(var(--window-controls-width)+0.5rem)] pl-(--workspace-header-inset)">
        {/* The field becomes the address bar of the page that it opens: these come to life there. */}
        <div aria-hidden className="flex shrink-0 gap-2.5 px-2 text-muted-foreground/40 [&>svg]:size-4">
          <ArrowLeftIcon />
          <ArrowRightIcon />
          <RotateCwIcon />
        </div>
        <SearchField scopes={scopes} sourceId={sourceId} workspacePath={workspacePath} />
        <SearchSettings
          scopes={scopes}
          sourceId={sourceId}
          onChangeScopes={changed => {
            saveNewTaskSearchScopes(changed)
            setScopes(changed)
          }}
          onChangeSource={id => {
            saveDefaultSearchSources([id])
            setSourceId(id)
          }}
          onOpen={() => {
            setScopes(readNewTaskSearchScopes())
            setSourceId(defaultSearchSourceIds()[0]!)
          }}
        />
      </header>
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-none">
        <div className="m-auto flex w-full max-w-[820px] flex-col gap-8 px-6 py-8 [@media(height<680px)]:gap-5 [@media(height<680px)]:py-5">
          <h1 className="flex items-center justify-center gap-2.5 font-semibold text-2xl">
            <BrandLogo aria-hidden className="h-7" />
            Corvana
          </h1>
          <section aria-label="Tools" className="@container">
            <QuickActions />
          </section>
          <NewChatComposer
            onSubmit={({ driverId, prompt, title }) =>
              requestNewTaskResource({
                agentDriverId: driverId,
                agentInitialPrompt: prompt,
                kind: 'agent',
                title,
              })
            }
          />
        </div>
      </div>
    </section>
  )
}
