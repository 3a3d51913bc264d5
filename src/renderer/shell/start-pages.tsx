import type { ReactNode } from 'react'
import { BrandLogo } from '../controls/brand-logo.tsx'
import { NEW_TASK_MENU_ITEMS } from '../sidebar/task-kinds.ts'
import { createWorkspaceTab } from './create-task.ts'
import { logged } from './logged.ts'

function Page({ children, label }: { children: ReactNode; label: string }) {
  return (
    <section
      aria-label={label}
      className="flex min-h-0 flex-1 flex-col"
      data-workspace-solid-white-page="true"
    >
      <div className="draglayer h-(--workspace-header-height) shrink-0" />
      <div className="flex min-h-0 flex-1 flex-col items-center justify-center overflow-y-auto p-8 pb-24">
        {children}
      </div>
    </section>
  )
}

export function ComingSoonPage() {
  return (
    <Page label="Coming soon">
      <p className="text-muted-foreground">Coming soon</p>
    </Page>
  )
}

export function NoFileOpenPage() {
  return (
    <Page label="No file open">
      <BrandLogo aria-hidden className="mb-4 h-8 text-muted-foreground/50" />
      <p className="text-muted-foreground">Select or create a file from Home to get started.</p>
    </Page>
  )
}

/** Starts any kind of Task, until a start page of its own takes this place. */
export function NewTaskPlaceholder() {
  return (
    <Page label="New task">
      <h1 className="mb-5 font-semibold text-xl">What would you like to start?</h1>
      <div className="grid w-full max-w-md grid-cols-3 gap-2">
        {NEW_TASK_MENU_ITEMS.all.map(({ icon: Icon, kind, label }) => (
          <button
            key={kind}
            type="button"
            className="focus-ring flex flex-col items-start gap-3 rounded-lg border bg-card p-3 text-left font-medium transition-colors duration-100 hover:border-ring/50 hover:bg-accent/50"
            onClick={() => {
              const options = { renameAfterCreate: true, source: 'task' as const }
              logged('Failed to create task resource.', createWorkspaceTab(kind, undefined, options))
            }}
          >
            <Icon aria-hidden className="size-4 text-muted-foreground" />
            {label}
          </button>
        ))}
      </div>
    </Page>
  )
}
