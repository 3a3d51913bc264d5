import { expect, it } from 'vitest'
import { moveTaskNodes, resolveTaskSidebarOrder } from '../../shared/tasks/sidebar-order.ts'
import type { TaskGroup, WorkspaceTab } from '../../shared/workspace-record.ts'
import {
  draggedNodeIds,
  hoveredTaskNode,
  moveTargetOfResolution,
  resolvePinnedHeaderDrop,
  resolveTaskTreeDrop,
} from './task-drop.ts'

const tab = (id: string): WorkspaceTab => ({ id, kind: 'canvas', title: id })
const group = (id: string, ...tabIds: string[]): TaskGroup => ({ id, tabIds, title: id })
const tabs = ['a', 'b', 'c', 'd', 'e'].map(tab)
const groups = [group('g', 'd', 'e'), group('h')]
const topLevelIds = ['tab:a', 'group:g', 'tab:b', 'group:h', 'tab:c']
const space = { groups, layout: { taskSidebarOrder: { pinned: [], regular: topLevelIds } }, tabs }

/** Where the list stands after a drop, as `a g(d e) b …`; the place is a row and the height inside it. */
function afterDrop(nodeIds: string[], nodeId: string, relativeY: number): string | undefined {
  const hovered = hoveredTaskNode({ groups, nodeId, relativeY, topLevelIds })!
  const target = moveTargetOfResolution(resolveTaskTreeDrop({ hovered, nodeIds, targetZone: 'regular' }))
  const moved = target && moveTaskNodes({ ...space, ...target, nodeIds })
  if (!moved) return undefined
  return resolveTaskSidebarOrder(moved)
    .regular.map(id => {
      const found = moved.groups.find(one => `group:${one.id}` === id)
      return found ? `${found.id}(${found.tabIds.join(' ')})` : id.slice('tab:'.length)
    })
    .join(' ')
}

it.each<[nodeIds: string[], over: string, relativeY: number, result: string | undefined]>([
  [['tab:a'], 'tab:c', 0.5, 'g(d e) b h() c a'],
  [['tab:a'], 'tab:c', 0.49, 'g(d e) b h() a c'],
  [['tab:c'], 'tab:a', 0, 'c a g(d e) b h()'],
  [['tab:a', 'tab:b'], 'group:h', 1, 'g(d e) h() a b c'],
  // The middle of a group's row means into it, both ends of the band included.
  [['tab:a'], 'group:h', 0.29, 'g(d e) b a h() c'],
  [['tab:a'], 'group:h', 0.3, 'g(d e) b h(a) c'],
  [['tab:a'], 'group:g', 0.7, 'g(d e a) b h() c'],
  [['tab:a'], 'group:g', 0.71, 'g(d e) a b h() c'],
  [['tab:a'], 'tab:d', 0.8, 'g(d a e) b h() c'],
  [['tab:e'], 'tab:b', 0.2, 'a g(d) e b h() c'],
  [['tab:d'], 'tab:e', 0.9, 'a g(e d) b h() c'],
  [['group:g'], 'group:h', 0.5, undefined],
  [['group:g'], 'group:h', 0.1, 'a b g(d e) h() c'],
  [['group:h'], 'tab:d', 0.1, undefined],
])('%j dropped on %s at %f', (nodeIds, over, relativeY, result) => {
  expect(afterDrop(nodeIds, over, relativeY)).toBe(result)
})

it('never moves together what stands in different places', () => {
  const drag = (activeNodeId: string, ...selectedNodeIds: string[]) =>
    draggedNodeIds({ activeNodeId, groups, selectedNodeIds, topLevelIds })
  expect(drag('tab:b', 'tab:c', 'tab:d', 'tab:b')).toEqual(['tab:c', 'tab:b'])
  expect(drag('group:g', 'tab:d', 'group:g')).toEqual(['group:g'])
  expect(drag('tab:a', 'tab:b', 'tab:c')).toEqual(['tab:a'])
})

it('puts what is dropped on the Pinned header first', () => {
  expect(resolvePinnedHeaderDrop(['tab:b'], () => true)).toEqual({
    nodeIds: ['tab:b'],
    targetIndex: 0,
    targetZone: 'pinned',
  })
  expect(resolvePinnedHeaderDrop(['tab:b'], () => false)).toBeUndefined()
})
