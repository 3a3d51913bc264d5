import { BlockNoteView } from '@blocknote/shadcn'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { Button } from '../controls/button.tsx'
import { isKeyboardInUse } from '../controls/keyboard-in-use.ts'
import { Spinner } from '../controls/spinner.tsx'
import { type EditHistory, offerEditHistory } from '../surface/edit-history.ts'
import type { SurfaceProps } from '../surface/surface-props.ts'
import { WorkspaceTabHeader } from '../surface/WorkspaceTabHeader.tsx'
import { useWorkspace } from '../workspace/workspace-store.ts'
import { DocumentSession } from './document-session.ts'
import './document.css'

/** A Task of kind `document`: one text with blocks, saved while it is written. */
export function DocumentSurface({ active, tab }: Pick<SurfaceProps, 'active' | 'tab'>) {
  const [session] = useState(() => new DocumentSession(tab))
  const { loadError, saveError, status } = useSyncExternalStore(session.subscribe, session.getState)
  useEffect(() => session.connect(), [session])
  useEffect(() => offerEditHistory(historyOf(session)), [session])
  useEffect(() => session.followTab(tab), [session, tab])
  const { filePath, id } = tab
  // biome-ignore lint/correctness/useExhaustiveDependencies: a document that got a file, or another one, is followed there
  useEffect(() => (active ? session.followOthers() : undefined), [active, filePath, session])
  const isBeingNamed = useWorkspace(
    workspace => workspace?.renameRequest?.kind === 'tab' && workspace.renameRequest.id === id,
  )
  useEffect(() => {
    if (!active || status !== 'ready' || isBeingNamed) return
    // What was chosen in a menu has closed it by then, and the row may have taken the keyboard back.
    const frame = requestAnimationFrame(() => focusNewDocument(session))
    return () => cancelAnimationFrame(frame)
  }, [active, isBeingNamed, session, status])

  return (
    <>
      <WorkspaceTabHeader tab={tab} />
      {saveError !== undefined && <SaveFailure session={session} />}
      {status === 'error' ? (
        <div role="alert" className="flex flex-1 flex-col items-center justify-center gap-3 p-8 text-center">
          <p className="font-medium">Unable to load this document.</p>
          {loadError !== undefined && <p className="-mt-2 text-muted-foreground">{loadError}</p>}
          <Button variant="secondary" onClick={() => void session.load()}>
            Retry
          </Button>
        </div>
      ) : (
        <div
          aria-busy={status === 'loading'}
          className="blocknote-document-preview workspace-document-editor scrollbar-thin relative min-h-0 flex-1 overflow-y-auto"
          inert={status === 'loading'}
        >
          {status === 'loading' && (
            <div className="absolute inset-0 flex animate-fade-in items-center justify-center text-muted-foreground [animation-delay:300ms] [animation-fill-mode:both]">
              <Spinner aria-label="Loading document" />
            </div>
          )}
          <BlockNoteView className="mx-auto max-w-3xl py-8 select-text" editor={session.editor} />
        </div>
      )}
    </>
  )
}

function historyOf({ editor }: DocumentSession): EditHistory {
  return { element: () => editor.domElement, redo: () => editor.redo(), undo: () => editor.undo() }
}

function SaveFailure({ session }: { session: DocumentSession }) {
  return (
    <div role="alert" className="flex items-center gap-3 border-b bg-muted px-4 py-2">
      <p className="min-w-0 flex-1">
        <span className="font-medium">Your latest changes are not saved.</span> They are kept here and saved
        with your next edit.
      </p>
      <Button size="sm" variant="secondary" onClick={() => session.retrySave()}>
        Try again
      </Button>
    </div>
  )
}

/** A new document is there to be named, and then to be written, unless the user is already busy somewhere. */
function focusNewDocument(session: DocumentSession): void {
  if (isKeyboardInUse()) return
  const { editor } = session
  const [title, ...body] = editor.document
  if (title?.type !== 'heading') return
  const hasTitle = title.content.length > 0
  // A row of the sidebar that was renamed by keyboard goes on having the keyboard.
  if (hasTitle && (body.length > 0 || document.activeElement !== document.body)) return
  editor.setTextCursorPosition(hasTitle ? session.addFirstLine(title) : title, 'start')
  editor.focus()
}
