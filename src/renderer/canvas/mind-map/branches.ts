import type { MindElixirInstance } from 'mind-elixir'
import { MIND_MAP_CONTROL_OFFSET, MIND_MAP_DEFAULT_NODE_GAP } from './mind-map-sizes.ts'

/** The lines between topics. */

/** Topics whose middles lie no further apart are joined by a straight line. */
const MIND_MAP_STRAIGHT_TOLERANCE = 8
const MIN_CONTROL_DISTANCE = 24

/** The boxes of a topic and of one below it, as the kit names them: parent and child, top, left, width and height. */
export interface BranchBoxes {
  cH: number
  cL: number
  cT: number
  cW: number
  direction: string
  pH: number
  pL: number
  pT: number
  pW: number
}

interface BranchOptions {
  childHasGap: boolean
  fromControl: boolean
  gap: number
  parentHasGap: boolean
}

export function mindMapBranchPath(
  { cH, cL, cT, cW, direction, pH, pL, pT, pW }: BranchBoxes,
  { childHasGap, fromControl, gap, parentHasGap }: BranchOptions,
): string {
  const parentInset = (parentHasGap ? gap : 0) - (fromControl ? MIND_MAP_CONTROL_OFFSET : 0)
  const childInset = childHasGap ? gap : 0
  const bend = Math.min(gap, Math.max(Math.abs(cL - pL) / 2, MIN_CONTROL_DISTANCE))
  const isLeft = direction === 'lhs'
  const startX = isLeft ? pL + parentInset : pL + pW - parentInset
  const endX = isLeft ? cL + cW - childInset : cL + childInset
  const startY = pT + pH / 2
  const endY = cT + cH / 2
  if (Math.abs(startY - endY) <= MIND_MAP_STRAIGHT_TOLERANCE) return `M ${startX} ${startY} L ${endX} ${endY}`
  const forth = isLeft ? -bend : bend
  return `M ${startX} ${startY} C ${startX + forth} ${startY} ${endX - forth} ${endY} ${endX} ${endY}`
}

/** The kit hands over the boxes around two topics, which keep the gap free on both sides. */
export function subBranchPath(boxes: BranchBoxes, gap: number): string {
  return mindMapBranchPath(boxes, { childHasGap: true, fromControl: true, gap, parentHasGap: true })
}

/** From the root the kit hands over the bare boxes. */
export function mainBranchPath({ cL, cW, pL, pW, ...boxes }: BranchBoxes, gap: number): string {
  const widened = { cL: cL - gap, cW: cW + 2 * gap, pL: pL - gap, pW: pW + 2 * gap }
  return subBranchPath({ ...boxes, ...widened }, gap)
}

/** Has the kit draw these lines. It goes on drawing those of a map that grows downwards. */
export function installMindMapBranchStyle(kit: MindElixirInstance): void {
  const { generateMainBranch, generateSubBranch } = kit
  const gapOf = () => {
    const gap = Number.parseFloat(kit.container.style.getPropertyValue('--node-gap-x'))
    return gap || MIND_MAP_DEFAULT_NODE_GAP
  }
  const lines: Pick<MindElixirInstance, 'generateMainBranch' | 'generateSubBranch'> = {
    generateMainBranch: boxes =>
      boxes.direction === 'down' ? generateMainBranch.call(kit, boxes) : mainBranchPath(boxes, gapOf()),
    generateSubBranch: boxes =>
      boxes.direction === 'down' ? generateSubBranch.call(kit, boxes) : subBranchPath(boxes, gapOf()),
  }
  const changeTheme = kit.changeTheme.bind(kit)
  // A theme brings lines of its own.
  kit.changeTheme = (theme, shouldRefresh) => changeTheme({ ...theme, ...lines }, shouldRefresh)
}
