import { ORPCError } from '@orpc/client'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { errorMessage } from '../../../shared/error-message.ts'
import type { OfficeEditorState } from '../../../shared/office-editor.ts'
import type { WorkspaceTab } from '../../../shared/workspace-record.ts'
import { ipc } from '../../base/ipc.ts'
import { onWindowEvent, sendWindowEvent } from '../../base/window-events.ts'
import { Alert, AlertDescription } from '../../controls/alert.tsx'
import { Button } from '../../controls/button.tsx'
import { followOfficePlace } from './office-place.ts'

const POLL_MS = 1000

/** Found out with the first file: nobody puts the editors beside an application that runs. */
let areEditorsMissing = false

const isMissing = (error: unknown) => error instanceof ORPCError && error.code === 'OFFICE_EDITORS_MISSING'

/** An Office file in its editor, or for reading where the application has no editors. */
export function OfficeEditor({
  active,
  reader,
  tab,
}: {
  active: boolean
  reader: ReactNode
  tab: WorkspaceTab
}) {
  const [isRead, setRead] = useState(areEditorsMissing)
  if (isRead) return reader
  return (
    <EditedFile
      active={active}
      tab={tab}
      onMissing={error => {
        if (!areEditorsMissing) console.info(errorMessage(error, ''))
        areEditorsMissing = true
        setRead(true)
      }}
    />
  )
}

function EditedFile({
  active,
  onMissing,
  tab,
}: {
  active: boolean
  onMissing: (error: unknown) => void
  tab: WorkspaceTab
}) {
  const { filePath, id: tabId, projectId, sessionAsset } = tab
  const place = useRef<HTMLDivElement>(null)
  const [state, setState] = useState<OfficeEditorState>()
  const [message, setMessage] = useState<string>()
  const [attempt, setAttempt] = useState(0)
  const hasFile = projectId !== undefined && (filePath !== undefined || sessionAsset !== undefined)
  const missing = useRef(onMissing)
  missing.current = onMissing

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt begins anew, and another asset is another file
  useEffect(() => {
    if (!active || !hasFile || projectId === undefined) return undefined
    const task = { projectId, tabId }
    const stops: (() => void)[] = []
    let isCurrent = true
    let isAsking = false
    let knownPath: string | undefined
    setMessage(undefined)

    const fail = (error: unknown) => {
      if (isCurrent) setMessage(errorMessage(error, 'The Office editor failed.'))
    }
    const apply = async (next: OfficeEditorState) => {
      if (!isCurrent) return
      setState(next)
      const path = next.filePath
      const hasMoved = knownPath !== undefined && path !== knownPath
      if (!next.sessionDraft && hasMoved) {
        const moved = tabId.startsWith('preview:')
          ? await ipc.client.office.rebindPreview({ ...task, filePath: path })
          : { filePath: path }
        sendWindowEvent('corvana:office-path-changed', { ...task, filePath: moved.filePath })
      }
      knownPath = path
    }
    const poll = async () => {
      if (isAsking) return
      isAsking = true
      try {
        const next = await ipc.client.office.state(task)
        // Closed with all others by a quit or a switch that didn't happen after all.
        if (next) await apply(next)
        else if (isCurrent) setAttempt(last => last + 1)
      } catch (error) {
        fail(error)
      } finally {
        isAsking = false
      }
    }
    const open = async () => {
      const opened = await ipc.client.office.open({ ...task, filePath })
      if (!isCurrent) return
      await apply(opened)
      if (!isCurrent || !place.current) return
      stops.push(
        followOfficePlace(place.current, layout => {
          ipc.client.office.layout({ ...task, ...layout }).catch(fail)
        }),
      )
      const timer = setInterval(() => void poll(), POLL_MS)
      stops.push(() => clearInterval(timer))
    }
    open().catch(error => {
      if (!isCurrent) return
      if (isMissing(error)) missing.current(error)
      else fail(error)
    })
    return () => {
      isCurrent = false
      for (const stop of stops) stop()
      ipc.client.office.hide(task).catch(() => undefined)
    }
  }, [active, attempt, filePath, hasFile, projectId, sessionAsset?.assetRef, tabId])

  // Also a hidden document. Before its file moves the main process saves it, and says what to do when it can't.
  useEffect(() => {
    if (projectId === undefined) return undefined
    return onWindowEvent('corvana:workspace-tab-flush-request', request => {
      const isOwn = request.tabId === tabId || (filePath !== undefined && request.filePath === filePath)
      // Before the project is left.
      const isForAll = request.tabId === undefined && request.filePath === undefined
      if ((isOwn || isForAll) && !request.isMove)
        request.flushes.push(() => ipc.client.office.save({ projectId, tabId }))
    })
  }, [filePath, projectId, tabId])

  const retry = async () => {
    if (projectId === undefined) return
    try {
      if (await ipc.client.office.close({ projectId, tabId })) {
        setState(undefined)
        setAttempt(last => last + 1)
      }
    } catch (error) {
      setMessage(errorMessage(error, 'The Office editor could not be closed.'))
    }
  }

  const problem = message ?? state?.error
  return (
    <div ref={place} className="flex min-h-0 flex-1 items-center justify-center p-8">
      {!hasFile ? (
        <p className="text-muted-foreground">Open an Office file from the workspace Files list.</p>
      ) : problem ? (
        <Alert className="max-w-md" role="alert" variant="destructive">
          <AlertDescription className="flex flex-col items-start gap-3">
            {problem}
            <Button variant="outline" onClick={() => void retry()}>
              Retry
            </Button>
          </AlertDescription>
        </Alert>
      ) : (
        !state?.ready && (
          <p className="text-muted-foreground" role="status">
            Opening Office editor…
          </p>
        )
      )}
    </div>
  )
}
