import { createContext, useContext } from 'react'
import type { Editor } from 'tldraw'
import type { WorkspaceTab } from '../../shared/workspace-record.ts'
import type { CanvasSession } from './canvas-session.ts'

/** What everything on a canvas may know of the Task that it is drawn for. */
export interface CanvasTask {
  tab: WorkspaceTab
  /** Shown now. An unseen canvas stays mounted at its full size. */
  active: boolean
  /**
   * For a view that keeps what is being typed for a while: `write` puts it into the shape. It is called before the canvas
   * is saved, closed or read by others. The answered function ends it.
   */
  holdEdits: (write: () => unknown) => () => void
  /** Such a view tells of each edit, so that it is saved as soon as all others. */
  noteEdit: () => void
  /** Puts a new editor in the place of one that has failed. */
  startAgain: () => void
}

export const CanvasTaskContext = createContext<CanvasTask | undefined>(undefined)

export function useCanvasTask(): CanvasTask {
  const task = useContext(CanvasTaskContext)
  if (!task) throw new Error('There is no canvas around this.')
  return task
}

const sessions = new WeakMap<Editor, CanvasSession>()

export function registerCanvasSession(editor: Editor, session: CanvasSession): void {
  sessions.set(editor, session)
}

/** The open canvas behind an editor, for code that isn't drawn in it. */
export function canvasSessionOf(editor: Editor): CanvasSession | undefined {
  return sessions.get(editor)
}
