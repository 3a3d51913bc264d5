/*
 * Draws a small icon for a file, chosen by the kind that attachmentKind derives from its name and
 * media type. Pictures and videos show themselves, PDFs and the kinds in PAGE_SYMBOLS get a mark
 * on a drawn page, and the rest get an outline glyph. The cases are tried in that order and the
 * first match returns. The one state is the URL of a picture that failed to load.
 */
import {
  AudioLinesIcon,
  BracesIcon,
  CodeXmlIcon,
  FileIcon,
  FileTextIcon,
  ImageOffIcon,
  LinkIcon,
  type LucideIcon,
  PlayIcon,
  PresentationIcon,
  ShapesIcon,
  TextIcon,
} from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { type AttachmentKind, attachmentKind } from '../messages/attachment-kind.ts'
import type { FilePart } from '../messages/types.ts'

/**
 * This table and OUTLINES are both partial: a kind found in neither ends up as a plain FileIcon.
 */
const PAGE_SYMBOLS: Partial<Record<AttachmentKind, LucideIcon>> = {
  audio: AudioLinesIcon,
  code: CodeXmlIcon,
  json: BracesIcon,
  link: LinkIcon,
  text: TextIcon,
}
const OUTLINES: Partial<Record<AttachmentKind, LucideIcon>> = {
  document: FileTextIcon,
  presentation: PresentationIcon,
  whiteboard: ShapesIcon,
}

/** What a file is, at the size of a chip's icon. */
export function AttachmentIcon({ file, onBroken }: { file: FilePart; onBroken?: () => void }) {
  // Holds the URL and not just a flag, so a file with a new URL is tried afresh instead of staying
  // broken.
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const kind = attachmentKind(file.filename, file.mediaType)
  const thumbnail = 'size-5 shrink-0 rounded-sm object-cover'
  if (kind === 'image') {
    return file.url === brokenUrl ? (
      <ImageOffIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
    ) : (
      <img
        alt=""
        className={thumbnail}
        src={file.url}
        onError={() => {
          // The icon swaps itself for ImageOffIcon; the callback lets a parent drop whatever
          // relies on the picture, too.
          setBrokenUrl(file.url)
          onBroken?.()
        }}
      />
    )
  }
  if (kind === 'video') {
    // Preloading only metadata asks the browser not to fetch the whole video for a thumbnail.
    return (
      <span aria-hidden className="relative flex shrink-0 items-center justify-center">
        <video muted className={thumbnail} preload="metadata" src={file.url} />
        <PlayIcon className="absolute size-2.5! fill-white text-white drop-shadow-sm" />
      </span>
    )
  }
  if (kind === 'pdf') {
    return (
      <PageBadge>
        <text fill="currentColor" fontSize="5.5" fontWeight="700" textAnchor="middle" x="10" y="14.5">
          PDF
        </text>
      </PageBadge>
    )
  }
  const Glyph = PAGE_SYMBOLS[kind]
  if (Glyph) {
    // At 7 units wide from x 6.5, the glyph is centred on x 10, the middle of a page that runs
    // from 3.5 to 16.5.
    return (
      <PageBadge>
        <Glyph height={7} strokeWidth={3} width={7} x={6.5} y={8.5} />
      </PageBadge>
    )
  }
  const Outline = OUTLINES[kind] ?? FileIcon
  return <Outline aria-hidden className="size-4 shrink-0 text-muted-foreground" />
}

/** A small page with a folded corner, and what tells its kind on it. */
function PageBadge({ children }: { children: ReactNode }) {
  return (
    <svg
      aria-hidden="true"
      className="size-5! shrink-0 text-muted-foreground"
      fill="none"
      viewBox="0 0 20 20"
    >
      <path
        d="M12 1.75H5.5a2 2 0 0 0-2 2v12.5a2 2 0 0 0 2 2h9a2 2 0 0 0 2-2v-10zv2.5a2 2 0 0 0 2 2h2.5"
        stroke="currentColor"
        strokeLinejoin="round"
      />
      {children}
    </svg>
  )
}
