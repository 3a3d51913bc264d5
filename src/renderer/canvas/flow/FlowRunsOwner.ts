import { useEffect } from 'react'
import { useEditor } from 'tldraw'
import { endFlowRuns } from './flow-runs.ts'

/** Ends what agents still work on when the canvas closes. */
export function FlowRunsOwner(): null {
  const editor = useEditor()
  useEffect(() => () => endFlowRuns(editor), [editor])
  return null
}
