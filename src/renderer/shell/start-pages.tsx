import type { ReactNode } from 'react'
import { BrandLogo } from '../controls/brand-logo.tsx'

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
