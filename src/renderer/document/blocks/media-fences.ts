import { isSupportedMediaUrl } from '../../../shared/document/index.ts'
import { isRecord } from '../../../shared/unknown-values.ts'

/** Media that Markdown has no form for are stored as JSON in a code block of their own language. */
export const MEDIA_FENCES = {
  audio: 'corvana-audio',
  file: 'corvana-file',
  pdf: 'corvana-pdf',
  video: 'corvana-video',
} as const
export type FencedMediaType = keyof typeof MEDIA_FENCES

/** A project asset with such a name is shown as a video, whatever Markdown names it in. */
export const VIDEO_NAME = /\.(?:avi|m4v|mkv|mov|mp4|ogg|webm)$/i

export interface FileProps {
  backgroundColor: string
  caption: string
  name: string
  url: string
}

export interface PreviewProps {
  previewWidth: number | undefined
  showPreview: boolean
  textAlignment: 'left' | 'center' | 'right' | 'justify'
}

/** The props of a stored media block, or undefined when the text is no such block. */
export function readMediaFence(type: FencedMediaType, text: string): Record<string, unknown> | undefined {
  let stored: unknown
  try {
    stored = JSON.parse(text)
  } catch {
    return undefined
  }
  if (!isRecord(stored) || typeof stored.url !== 'string') return undefined
  // A block whose file was never chosen has no address yet.
  if (stored.url !== '' && !isSupportedMediaUrl(stored.url)) return undefined
  const file: FileProps = {
    backgroundColor: textOr(stored.backgroundColor, 'default'),
    caption: textOr(stored.caption, ''),
    name: textOr(stored.name, ''),
    url: stored.url,
  }
  if (type === 'file') return { ...file }
  if (type === 'audio') return { ...file, showPreview: stored.showPreview !== false }
  const preview: PreviewProps = {
    previewWidth: isWidth(stored.previewWidth) ? stored.previewWidth : undefined,
    showPreview: stored.showPreview !== false,
    textAlignment: isAlignment(stored.textAlignment) ? stored.textAlignment : 'left',
  }
  if (type === 'video') return { ...file, ...preview }
  const { caption, name, url } = file
  return { caption, name, url, ...preview }
}

export function writeMediaFence(type: FencedMediaType, props: Record<string, unknown>): string {
  const { backgroundColor, caption, name, previewWidth, showPreview, textAlignment, url } = props
  if (type === 'file') return JSON.stringify({ backgroundColor, caption, name, url })
  if (type === 'pdf') return JSON.stringify({ caption, name, previewWidth, showPreview, textAlignment, url })
  return JSON.stringify(props)
}

function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' ? value : fallback
}

export function isWidth(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0
}

function isAlignment(value: unknown): value is PreviewProps['textAlignment'] {
  return value === 'left' || value === 'center' || value === 'right' || value === 'justify'
}
