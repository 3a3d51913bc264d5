/*
 * Draws the icon of a file, file type or task kind in one of three ways, as resolveFileIcon
 * decides: a finished image, a two-tone picture or a glyph component. Glyphs take their colour
 * from classes, two-tone pictures from the data URI they are given, so the colour props act on
 * different branches.
 */
import { type CSSProperties, useMemo } from 'react'
import type { TabKind, WorkspaceFileType } from '../../shared/workspace-record.ts'
import { cn } from '../controls/cn.ts'
import { type FileIconRecord, NEUTRAL_ICON_CLASS, resolveFileIcon, tintedIconDataUri } from './file-icon.ts'

export interface FileIconProps {
  className?: string
  /** Off: the glyph takes the colour of the text around it. */
  colorizeLineIcon?: boolean
  fileType?: WorkspaceFileType
  /** Draws two-tone icons in this one colour. */
  monochromeColor?: string
  name?: string
  strokeWidth?: number
  style?: CSSProperties
  tabKind?: TabKind
}

/** The icon of a file, a file type or a Task kind. It only repeats what the text beside it says. */
export function FileIcon({
  className,
  colorizeLineIcon = true,
  fileType,
  monochromeColor,
  name,
  strokeWidth = 1.5,
  style,
  tabKind,
}: FileIconProps) {
  // The three inputs are listed singly, since an object built here would be new on each render and
  // defeat the memo.
  const descriptor = useMemo(() => resolveFileIcon({ fileType, name, tabKind }), [fileType, name, tabKind])
  if (descriptor.kind === 'asset') {
    return (
      <img
        alt=""
        aria-hidden="true"
        className={cn('block shrink-0', className)}
        data-file-icon-name={descriptor.name}
        data-file-icon-source="asset"
        height={16}
        src={descriptor.src}
        style={style}
        width={16}
      />
    )
  }
  if (descriptor.kind === 'two-tone') {
    return <TwoToneIcon className={className} icon={descriptor.icon} monochromeColor={monochromeColor} />
  }
  const Glyph = descriptor.icon
  const colorClass = descriptor.kind === 'line-icon' ? descriptor.colorClassName : undefined
  // A line icon counts as monochrome when its class is the neutral one, or when colouring is off
  // and a monochromeColor is given. Switching colouring off alone does not mark it.
  const isMonochrome =
    descriptor.kind === 'line-icon' &&
    (colorClass === NEUTRAL_ICON_CLASS || (!colorizeLineIcon && monochromeColor !== undefined))
  return (
    <Glyph
      aria-hidden="true"
      className={cn(className, colorizeLineIcon && colorClass)}
      data-file-icon-source={descriptor.kind}
      data-sidebar-monochrome-icon={isMonochrome ? '' : undefined}
      strokeWidth={strokeWidth}
      style={style}
    />
  )
}

function TwoToneIcon({
  className,
  icon,
  monochromeColor,
}: {
  className?: string
  icon: FileIconRecord
  monochromeColor?: string
}) {
  // Without a colour this is falsy, and the images below fall back to the light and dark pictures.
  // With one, both show the same tinted picture.
  const monochrome = useMemo(
    () => monochromeColor && tintedIconDataUri(icon.source, monochromeColor, undefined, icon.opacity),
    [icon, monochromeColor],
  )
  // Both images are in the page and CSS hides one of them, so a change of theme needs no render.
  return (
    <span
      aria-hidden="true"
      className={cn('inline-block shrink-0', className)}
      data-file-icon-name={icon.name}
      data-file-icon-source="two-tone"
    >
      <img
        alt=""
        className="block size-full dark:hidden"
        height={16}
        src={monochrome || icon.lightSrc}
        width={16}
      />
      <img
        alt=""
        className="hidden size-full dark:block"
        height={16}
        src={monochrome || icon.darkSrc}
        width={16}
      />
    </span>
  )
}
