import type { BrowserLoadError } from '../../shared/browser-records.ts'
import { Button } from '../controls/button.tsx'
import { loadErrorText } from './load-error-text.ts'

export interface LoadErrorPageProps {
  error: BrowserLoadError
  onEditAddress: () => void
  onRetry: () => void
}

/** Stands in place of a page that could not be loaded. */
export function LoadErrorPage({ error, onEditAddress, onRetry }: LoadErrorPageProps) {
  const { action, detail, title } = loadErrorText(error)
  return (
    <div role="alert" className="flex size-full flex-col items-center justify-center overflow-auto p-8">
      <div className="flex w-full max-w-md flex-col items-start gap-1">
        <h2 className="font-semibold text-base">{title}</h2>
        <p className="text-muted-foreground">{detail}</p>
        <p className="mt-2 max-w-full select-text break-all text-muted-foreground text-xs" dir="ltr">
          {error.url}
        </p>
        <div className="mt-3 flex gap-2">
          <Button onClick={onRetry}>{action}</Button>
          <Button variant="outline" onClick={onEditAddress}>
            Edit address
          </Button>
        </div>
        <details className="mt-4 text-muted-foreground text-xs">
          <summary className="focus-ring w-fit cursor-default rounded-sm">Technical details</summary>
          <dl className="mt-2 grid select-text grid-cols-[auto_1fr] gap-x-3 gap-y-1">
            <dt>Error</dt>
            <dd className="font-mono">{error.description}</dd>
            <dt>Code</dt>
            <dd className="font-mono">{error.code}</dd>
          </dl>
        </details>
      </div>
    </div>
  )
}
