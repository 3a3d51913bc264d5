import { type ReactNode, useEffect, useRef } from 'react'
import { isKeyboardFree } from '../base/keyboard.ts'
import { BrandLogo } from '../controls/brand-logo.tsx'

function Page({ children, label }: { children: ReactNode; label: string }) {
  const page = useRef<HTMLElement>(null)
  // What was pressed to come here may be gone. Who uses the keyboard goes on from here, and hears where he is.
  useEffect(() => {
    if (isKeyboardFree()) page.current?.focus({ preventScroll: true })
  }, [])
  return (
    <section
      ref={page}
      aria-label={label}
      className="flex min-h-0 flex-1 flex-col outline-none"
      data-workspace-solid-white-page="true"
      tabIndex={-1}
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
