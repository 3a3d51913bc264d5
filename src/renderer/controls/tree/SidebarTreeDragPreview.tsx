import { FilesIcon } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { cn } from '../cn.ts'

/** Below and beside the pointer, so that the place where things will land stays in sight. */
const OFFSET_PX = 10

export interface SidebarTreeDragPreviewProps {
  sourceElement: HTMLElement
  /** Where the pointer is until it moves. */
  pressedAt: { clientX: number; clientY: number }
  additionalItemCount?: number
  itemLabel?: string
  itemTextClassName?: string
}

/**
 * What follows the pointer during a drag: a copy of the row, or how many rows are on their way. It stands inside the
 * sidebar, whose appearance the copy takes.
 */
export function SidebarTreeDragPreview({
  additionalItemCount = 0,
  itemLabel = 'items',
  itemTextClassName = 'font-normal',
  pressedAt,
  sourceElement,
}: SidebarTreeDragPreviewProps) {
  const preview = useRef<HTMLDivElement>(null)
  const copyHolder = useRef<HTMLDivElement>(null)
  const isBatch = additionalItemCount > 0

  useLayoutEffect(() => {
    const element = preview.current
    if (!element) return undefined
    const row = sourceElement.getBoundingClientRect()
    element.style.width = `${row.width}px`
    element.style.height = `${row.height}px`
    if (!isBatch) copyHolder.current?.replaceChildren(copyOf(sourceElement))
    // Moved past React: the pointer reports more often than anything else on the page changes.
    const follow = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
      element.style.transform = `translate(${clientX + OFFSET_PX}px, ${clientY + OFFSET_PX}px)`
    }
    follow(pressedAt)
    window.addEventListener('pointermove', follow)
    return () => window.removeEventListener('pointermove', follow)
  }, [isBatch, pressedAt, sourceElement])

  return (
    <div
      ref={preview}
      aria-hidden="true"
      className={cn(
        'sidebar-tree-drag-overlay pointer-events-none fixed top-0 left-0 z-50 overflow-hidden rounded-lg',
        'bg-white/85 text-sidebar-foreground shadow-floating ring-1 ring-border dark:bg-neutral-900/85',
        // The sidebar's own text may be as white as this.
        '[--dez-shell-label-color:var(--dez-sidebar-label-active)] [--dez-sidebar-label-color:var(--dez-sidebar-label-active)]',
        'dark:[--dez-shell-label-color:var(--sidebar-foreground)]',
        'not-dark:[&_[data-task-group-folder-icon]]:filter-none',
      )}
      data-sidebar-tree-drag-preview="true"
    >
      {isBatch ? (
        <div
          className={cn('flex size-full items-center gap-2 px-2 text-sm', itemTextClassName)}
          data-sidebar-tree-drag-preview-batch="true"
        >
          <FilesIcon className="size-4 shrink-0" />
          <span className="truncate">{`Moving ${additionalItemCount + 1} ${itemLabel}`}</span>
        </div>
      ) : (
        <div ref={copyHolder} className="size-full [&_button]:bg-transparent" />
      )}
    </div>
  )
}

/** Nothing on the page may find the copy in the place of the row: only its looks are taken over. */
function copyOf(row: HTMLElement): HTMLElement {
  const copy = row.cloneNode(true) as HTMLElement
  for (const { name } of [...copy.attributes]) if (name !== 'class') copy.removeAttribute(name)
  for (const element of copy.querySelectorAll('[id]')) element.removeAttribute('id')
  copy.inert = true
  copy.style.cssText = 'margin: 0; width: 100%; background: none; box-shadow: none'
  return copy
}
