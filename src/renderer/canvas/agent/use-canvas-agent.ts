import { useEffect, useState } from 'react'
import type { Editor } from 'tldraw'
import { useStoreValue } from '../../base/value-store.ts'
import type { SurfaceProps } from '../../surface/surface-props.ts'
import { useSurfaceTools } from '../../tools/use-surface-tools.ts'
import type { CanvasSession } from '../canvas-session.ts'
import { CanvasAgent } from './canvas-agent.ts'

/** Lets agents draw on a canvas for as long as it is on the page, looked at or not. */
export function useCanvasAgent(
  { active, tab }: Pick<SurfaceProps, 'active' | 'tab'>,
  editor: Editor | undefined,
  { resource }: CanvasSession,
): void {
  const { status } = useStoreValue(resource.state)
  const [agent, setAgent] = useState<CanvasAgent>()
  useEffect(() => {
    if (!editor) return
    const agent = new CanvasAgent(editor, resource)
    setAgent(agent)
    return () => {
      agent.end()
      setAgent(undefined)
    }
  }, [editor, resource])
  useEffect(() => {
    if (!agent) return
    agent.steps.isShown = active
    if (!active) return
    // By then everything around the canvas has its place.
    const frame = requestAnimationFrame(() => agent.steps.showUnseen())
    return () => cancelAnimationFrame(frame)
  }, [active, agent])
  useSurfaceTools({ active, tab }, status === 'ready' ? agent?.bridge : undefined)
}
