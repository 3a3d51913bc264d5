import { useContext, useEffect, useLayoutEffect } from 'react'
import { AppStartupLoadingContext } from '../base/startup-loading.ts'
import { Button } from '../controls/button.tsx'
import { cn } from '../controls/cn.ts'
import { cancelThisWindow } from '../windows/index.ts'

/** What a window shows when its page failed. It stands outside the main window's root too, hence the optional context. */
export function RouteErrorScreen({ error }: { error: unknown }) {
  const setStartupLoading = useContext(AppStartupLoadingContext)
  useLayoutEffect(() => setStartupLoading?.(false), [setStartupLoading])
  useEffect(() => console.error('[renderer-route-error]', error), [error])
  // A small window over the main one may have no other way to be closed.
  const cancel = cancelThisWindow()
  return (
    <div
      role="alert"
      className={cn(
        'flex h-full flex-col items-center justify-center gap-1 bg-background p-8 text-center text-foreground',
        // Such a window has no frame of its own.
        cancel && 'rounded-xl border border-foreground/20',
      )}
    >
      <h1 className="text-base font-semibold">Something went wrong</h1>
      <p className="text-sm text-muted-foreground">
        Reload the page to recover. Unsaved changes may be lost.
      </p>
      <div className="mt-3 flex gap-2">
        {cancel && (
          <Button variant="outline" onClick={cancel}>
            Close
          </Button>
        )}
        <Button onClick={() => window.location.reload()}>Reload</Button>
      </div>
    </div>
  )
}
