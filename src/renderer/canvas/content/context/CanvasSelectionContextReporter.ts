import { useEffect } from 'react'
import { react, useEditor } from 'tldraw'
import { useOptionalWorkspaceChat } from '../../../workspace/workspace-chat.tsx'
import { useCanvasTask } from '../../canvas-task.tsx'
import {
  type CanvasContextItem,
  chatItemOf,
  sameContextItems,
  selectedContextItems,
} from './selection-context.ts'

/** Tells the chat beside the canvas what is selected, so that a message about "this" brings it along. */
export function CanvasSelectionContextReporter(): null {
  const editor = useEditor()
  const { active } = useCanvasTask()
  const offer = useOptionalWorkspaceChat(chat => chat?.setCanvasContextItems)
  useEffect(() => {
    if (!active || !offer) return
    let told: readonly CanvasContextItem[] = []
    let frame = 0
    // Once a frame: many shapes can be selected one after the other.
    const scheduleEffect = (run: () => void) => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(run)
    }
    const tell = () => {
      const items = selectedContextItems(editor)
      if (!items || sameContextItems(items, told)) return
      told = items
      offer(items.map(chatItemOf))
    }
    const stop = react('selection in the chat', tell, { scheduleEffect })
    return () => {
      stop()
      cancelAnimationFrame(frame)
      if (told.length > 0) offer([])
    }
  }, [active, editor, offer])
  return null
}
