import { Component, type ContextType, type ReactNode } from 'react'
import { scrollerOf } from '../../controls/scroller-of.ts'
import { FollowContext } from './MessageTrace.tsx'

export interface FoldMotionProps {
  children: ReactNode
  /** The work before the answer is one line now. */
  isFolded: boolean
}

const MOTION = { duration: 180, easing: 'cubic-bezier(0.2, 0.8, 0.3, 1)' }

/**
 * The column of a message. When work folds away, what stays slides to its new place instead of jumping there, and stays
 * where it is for someone who reads it.
 */
export class FoldMotion extends Component<FoldMotionProps> {
  static override contextType = FollowContext
  declare context: ContextType<typeof FollowContext>
  #column: HTMLDivElement | null = null
  readonly #take = (column: HTMLDivElement | null) => {
    this.#column = column
  }

  /** Only a class still sees the layout that is about to change. */
  override getSnapshotBeforeUpdate({ isFolded }: FoldMotionProps): Map<Element, number> | null {
    if (!this.#column || isFolded || !this.props.isFolded) return null
    return new Map([...this.#column.children].map(child => [child, child.getBoundingClientRect().top]))
  }

  override componentDidUpdate(_: FoldMotionProps, __: object, tops: Map<Element, number> | null): void {
    if (!tops) return
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    for (const child of this.#column?.children ?? []) {
      const distance = (tops.get(child) ?? Number.NaN) - child.getBoundingClientRect().top
      if (!(Math.abs(distance) >= 1)) continue
      if (!this.context.isAtBottom) scrollerOf(child)?.scrollBy(0, -distance)
      else if (!isCalm) child.animate({ translate: [`0 ${distance}px`, '0 0'] }, MOTION)
    }
  }

  override render(): ReactNode {
    return (
      <div ref={this.#take} className="flex flex-col gap-3">
        {this.props.children}
      </div>
    )
  }
}
