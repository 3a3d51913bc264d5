/*
 * Shows an icon with a title and lets a new label softly replace the old one. The state holds the
 * label last seen and, for a moment, the one that is leaving. A change is noticed while rendering,
 * both rows are drawn over each other, and a timer then removes the old one.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { cn } from './cn.ts'
import { prefersMotion } from './prefers-motion.ts'

const LEAVING_MS = 120

interface Label {
  icon?: ReactNode
  /** Another key is another label, which softly takes the old one's place. A title that is being typed keeps its key. */
  labelKey: string
  title: string
}

/** An icon and a title in one row. */
export function AnimatedTitleLabel({
  animateLabelChange = true,
  className,
  icon,
  labelKey,
  title,
}: Label & { animateLabelChange?: boolean; className?: string }) {
  const [shown, setShown] = useState<{ label: Label; leaving?: Label; isNew?: boolean }>({
    label: { icon, labelKey, title },
  })
  const { isNew, label, leaving } = shown
  // Set while rendering, so React starts over before anything is painted with the old state. The
  // icon isn't compared, as the row below takes it from the props anyway.
  if (label.labelKey !== labelKey || label.title !== title) {
    const isAnimated = label.labelKey !== labelKey && animateLabelChange && prefersMotion()
    const next = { icon, labelKey, title }
    // Without an animation the rest of the state stays, so a title that changes within the 120 ms
    // doesn't cut off the label that is leaving.
    setShown(isAnimated ? { isNew: true, label: next, leaving: label } : { ...shown, label: next })
  }
  useEffect(() => {
    if (!leaving) return
    // It changes the current state, not the one it was started with, or a title that came
    // meanwhile would be lost.
    const timer = setTimeout(() => setShown(current => ({ ...current, leaving: undefined })), LEAVING_MS)
    return () => clearTimeout(timer)
  }, [leaving])
  // A new key mounts a new row, which starts its animation; the suffix keeps the two rows apart.
  return (
    <span className={cn('relative flex min-w-0 items-center', className)}>
      {leaving && (
        <LabelRow
          key={`${leaving.labelKey}-leaving`}
          className="absolute inset-0 animate-label-out"
          {...leaving}
        />
      )}
      <LabelRow key={labelKey} className={isNew ? 'animate-label-in' : undefined} icon={icon} title={title} />
    </span>
  )
}

function LabelRow({ className, icon, title }: Pick<Label, 'icon' | 'title'> & { className?: string }) {
  return (
    <span className={cn('group/label flex min-w-0 items-center gap-2', className)}>
      {icon && <span className="shrink-0 group-[.animate-label-in]/label:animate-label-icon-in">{icon}</span>}
      <span className="truncate" dir="auto">
        {title}
      </span>
    </span>
  )
}
