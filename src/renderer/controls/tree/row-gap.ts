import { cn } from '../cn.ts'

/**
 * The space between two rows belongs to one of them, so that the pointer is never between rows: it answers clicks and
 * takes drops as the edge of that row. The tree says in `--task-tree-row-gap` how high that space is.
 */
export function gapHitAreaClass({
  coversFollowingGap,
  coversPrecedingGap,
}: {
  coversFollowingGap: boolean
  coversPrecedingGap: boolean
}): string | undefined {
  if (!coversFollowingGap && !coversPrecedingGap) return undefined
  return cn(
    'isolate before:absolute before:inset-0 before:-z-1',
    coversPrecedingGap && 'before:-top-(--task-tree-row-gap)',
    coversFollowingGap && 'before:-bottom-(--task-tree-row-gap)',
  )
}
