import { Button } from '../controls/button.tsx'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'
import { NEW_TAB_BLANK_ACTIONS } from './blank-actions.ts'
import { NewTabComposer } from './NewTabComposer.tsx'

/** A Task that is still to become something: a chat, a web page, or one of the blank kinds. */
export function NewTabPage({ active, tab }: SurfaceProps) {
  return (
    <>
      <WorkspaceTabHeader tab={tab} />
      <div className="@container flex min-h-0 flex-1 flex-col" lang="zh">
        <div className="flex min-h-0 flex-1 flex-col overflow-y-auto px-6 py-8">
          <div className="m-auto w-full max-w-2xl">
            <h2 className="text-balance text-center font-semibold text-2xl">今天想推进什么？</h2>
            <section aria-labelledby="new-tab-blank" className="mt-8 border-t pt-4">
              <h3 className="mb-3 text-muted-foreground text-xs" id="new-tab-blank">
                或从空白开始
              </h3>
              <div className="grid @xl:grid-cols-3 grid-cols-2 gap-2">
                {NEW_TAB_BLANK_ACTIONS.map(({ description, icon: Icon, label, run }) => (
                  <Button
                    key={label}
                    className="h-10 justify-start px-3"
                    title={description}
                    variant="outline"
                    onClick={event => event.detail < 2 && run(tab.id)}
                  >
                    <Icon aria-hidden className="text-muted-foreground" />
                    {label}
                  </Button>
                ))}
              </div>
            </section>
          </div>
        </div>
        <div className="shrink-0 px-6 pb-6">
          <div className="mx-auto w-full max-w-2xl">
            <NewTabComposer active={active} tabId={tab.id} />
          </div>
        </div>
      </div>
    </>
  )
}
