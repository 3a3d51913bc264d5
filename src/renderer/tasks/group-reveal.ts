import { ValueStore } from '../base/value-store.ts'
import { prefersMotion } from '../controls/prefers-motion.ts'
import { setGroupExpanded } from '../workspace/workspace-store.ts'
import { GROUP_REVEAL_TIMINGS } from './task-motion.ts'

/**
 * How a new group appears around the Task that it was made from: the group opens, the Task slides from the group's
 * line into its place, then the title fades in with a wave. Stages 0 to 4.
 */
interface GroupReveals {
  /** The group that opens at the moment; only one does. */
  link?: { groupId: string; sourceTabId: string; stage: number }
  /** Groups of which only the title appears in this way. */
  headers: ReadonlyMap<string, number>
}

export const groupReveals = new ValueStore<GroupReveals>({ headers: new Map() })

let endRunning = () => {}

/** Runs the stages that begin a while after the start. Answers the function that stops them. */
function laterStages(show: (stage: number | undefined) => void): () => void {
  const { headerReveal, settle, titleShimmer } = GROUP_REVEAL_TIMINGS
  const timers = [
    setTimeout(show, headerReveal, 3),
    setTimeout(show, titleShimmer, 4),
    setTimeout(show, settle, undefined),
  ]
  return () => timers.forEach(clearTimeout)
}

/** Opens a new group that was made around a Task. */
export function startLinkGroupReveal({
  groupId,
  projectId,
  sourceTabId,
}: {
  groupId: string
  projectId: string
  sourceTabId: string
}): void {
  if (!prefersMotion()) {
    setGroupExpanded(projectId, groupId, true)
    return
  }
  endRunning()
  let isOpen = false
  const show = (stage: number | undefined) => {
    // Once only: the user may close it again meanwhile. A hidden window draws no frames, but the timers come.
    if (!isOpen && stage !== 0) setGroupExpanded(projectId, groupId, true)
    isOpen ||= stage !== 0
    const link = stage === undefined ? undefined : { groupId, sourceTabId, stage }
    groupReveals.set({ ...groupReveals.get(), link })
  }
  let frame = 0
  const afterFrames = (count: number, then: () => void) => {
    frame = requestAnimationFrame(() => (count > 1 ? afterFrames(count - 1, then) : then()))
  }
  setGroupExpanded(projectId, groupId, false)
  show(0)
  afterFrames(1, () => {
    show(1)
    afterFrames(2, () => show(2))
  })
  const stopTimers = laterStages(stage => {
    cancelAnimationFrame(frame)
    show(stage)
  })
  endRunning = () => {
    cancelAnimationFrame(frame)
    stopTimers()
    show(undefined)
  }
}

const headerTimers = new Map<string, () => void>()

/** Lets only the title of a group appear: the group itself may be open already. */
export function startHeaderReveal(groupId: string): void {
  if (!prefersMotion()) return
  headerTimers.get(groupId)?.()
  const show = (stage: number | undefined) => {
    const headers = new Map(groupReveals.get().headers)
    if (stage === undefined) headers.delete(groupId)
    else headers.set(groupId, stage)
    groupReveals.set({ ...groupReveals.get(), headers })
  }
  show(2)
  headerTimers.set(groupId, laterStages(show))
}

/** The stage that the group's row is in. */
export function groupRevealStage({ headers, link }: GroupReveals, groupId: string): number | undefined {
  const linkStage = link?.groupId === groupId ? link.stage : undefined
  const header = headers.get(groupId)
  return header === 2 ? Math.min(linkStage ?? 2, 2) : (header ?? linkStage)
}
