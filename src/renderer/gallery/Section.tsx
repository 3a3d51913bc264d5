import type { ReactNode } from 'react'
import { loadPreviews } from '../design-system/index.ts'

export function Section({ children, title }: { children: ReactNode; title: string }) {
  return (
    <section className="flex flex-col gap-4 border-t pt-4">
      <h2 className="font-semibold text-base">{title}</h2>
      {children}
    </section>
  )
}

/** One family: its name at the left, its states in a row. */
export function Row({ children, name }: { children: ReactNode; name: string }) {
  return (
    <div className="grid grid-cols-[9rem_1fr] items-start gap-4">
      <h3 className="flex min-h-7 items-center text-muted-foreground text-sm">{name}</h3>
      <div className="flex min-h-7 min-w-0 flex-wrap items-center gap-3">{children}</div>
    </div>
  )
}

const previewOf = await loadPreviews()

/** A control as the catalogue of design systems shows it. The gallery adds the states that are missing there. */
export function Preview({ name }: { name: string }) {
  const Content = previewOf({ name, type: 'registry:ui' })
  if (!Content) throw new Error(`The catalogue has no "${name}".`)
  return <Content title={name} />
}
