import type { SessionAsset } from '../../shared/workspace-record.ts'

/** What a file is, told from its first bytes, and the names that media types go by. */

/** The bytes that `sniffMediaType` needs to see. */
export const SIGNATURE_LENGTH = 4096

/** Over the first bytes as hexadecimal digits. Short signatures also ask for a byte that text does not have. */
const SIGNATURES: [mediaType: string, start: RegExp][] = [
  ['image/png', /^89504e470d0a1a0a/],
  ['image/jpeg', /^ffd8ff/],
  ['image/gif', /^47494638(37|39)61/],
  ['image/webp', /^52494646.{8}57454250/],
  ['image/bmp', /^424d.{8}00000000/],
  ['image/tiff', /^(49492a00|4d4d002a)/],
  ['audio/wav', /^52494646.{8}57415645/],
  ['audio/flac', /^664c6143/],
  ['audio/mpeg', /^(4944330[234]|ff[ef][23ab])/],
  ['audio/aac', /^fff[0189]/],
]

/** The first brand of an ISO media file says what it holds; every brand not listed here is a video. */
const ISO_BRANDS: Record<string, string> = {
  'M4A ': 'audio/mp4',
  'M4B ': 'audio/mp4',
  avif: 'image/avif',
  avis: 'image/avif',
  heic: 'image/heic',
  heix: 'image/heic',
  mif1: 'image/heif',
  'qt  ': 'video/quicktime',
}

/**
 * What may stand before a drawing's own element, in any order: blanks, instructions, comments and its document type. One
 * piece at a time, or a file made for it would be tried in every combination.
 */
const SVG_PROLOGUE = /\s+|<\?.*?\?>|<!--.*?-->|<!DOCTYPE svg(?:[^[>]|\[[^\]]*\])*>/gisy

function isDrawing(text: string): boolean {
  const start = text.startsWith('\u00ef\u00bb\u00bf') ? text.slice(3) : text
  const prologue = Array.from(start.matchAll(SVG_PROLOGUE), ([piece]) => piece).join('')
  return /^<svg[\s>]/i.test(start.slice(prologue.length))
}

export function sniffMediaType(start: Uint8Array): string | undefined {
  const bytes = Buffer.from(start.buffer, start.byteOffset, Math.min(start.length, SIGNATURE_LENGTH))
  const digits = bytes.toString('hex', 0, 16)
  const known = SIGNATURES.find(([, signature]) => signature.test(digits))
  if (known) return known[0]
  const text = bytes.toString('latin1')
  // Some programs leave a blank line in front.
  if (/^\s*%PDF-/.test(text)) return 'application/pdf'
  if (text.startsWith('ftyp', 4)) return ISO_BRANDS[text.slice(8, 12)] ?? 'video/mp4'
  // Films from before there were brands begin with any part of theirs, after its length.
  if (/^[\0-\x1f].{3}(?:free|mdat|moov|pnot|skip|wide)/s.test(text)) return 'video/quicktime'
  if (digits.startsWith('1a45dfa3')) return text.includes('webm') ? 'video/webm' : 'video/x-matroska'
  if (text.startsWith('OggS')) return text.includes('theora') ? 'video/ogg' : 'audio/ogg'
  return isDrawing(text) ? 'image/svg+xml' : undefined
}

const ALIASES: Record<string, string> = {
  'application/x-pdf': 'application/pdf',
  'audio/m4a': 'audio/mp4',
  'audio/mp3': 'audio/mpeg',
  'audio/opus': 'audio/ogg',
  'audio/vnd.wave': 'audio/wav',
  'audio/wave': 'audio/wav',
  'audio/x-flac': 'audio/flac',
  'audio/x-m4a': 'audio/mp4',
  'audio/x-wav': 'audio/wav',
  'image/apng': 'image/png',
  'image/jpg': 'image/jpeg',
  'image/x-ms-bmp': 'image/bmp',
  'video/x-m4v': 'video/mp4',
}

/** Without parameters, and under the one name that this application uses. */
export function normaliseMediaType(mediaType: string): string {
  const bare = (mediaType.split(';')[0] ?? '').trim().toLowerCase()
  return ALIASES[bare] ?? bare
}

/** These containers hold sound, pictures or both, and their first bytes do not always tell which. */
const CONTAINERS = [
  ['video/mp4', 'audio/mp4', 'video/quicktime'],
  ['video/ogg', 'audio/ogg', 'application/ogg'],
  ['video/webm', 'audio/webm', 'video/x-matroska'],
]

/** Whether content whose signature says one type may go by the other. */
export function isSameMedia(sniffed: string, declared: string): boolean {
  if (sniffed === declared) return true
  // A drawing is text, and may be kept as such.
  if (sniffed === 'image/svg+xml') return /^text\/|[/+]xml$/.test(declared)
  return CONTAINERS.some(types => types.includes(sniffed) && types.includes(declared))
}

/** The name of the same container for the wanted kind of content, or the type itself when there is none. */
export function mediaTypeAs(mediaType: string, kind: SessionAsset['kind'] | undefined): string {
  if (kind === undefined || assetKindOf(mediaType) === kind) return mediaType
  const types = CONTAINERS.find(container => container.includes(mediaType))
  return types?.find(type => assetKindOf(type) === kind) ?? mediaType
}

export function assetKindOf(mediaType: string): SessionAsset['kind'] {
  const group = mediaType.split('/')[0]
  return group === 'image' || group === 'video' || group === 'audio' ? group : 'file'
}

/** The first extension of a type is the one that new files get. */
const EXTENSIONS: Record<string, string> = {
  'application/json': 'json',
  'application/pdf': 'pdf',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': 'pptx',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
  'application/zip': 'zip',
  'audio/aac': 'aac',
  'audio/flac': 'flac',
  'audio/mp4': 'm4a',
  'audio/mpeg': 'mp3',
  'audio/ogg': 'ogg oga opus',
  'audio/wav': 'wav',
  'audio/webm': 'weba',
  'font/otf': 'otf',
  'font/ttf': 'ttf',
  'font/woff': 'woff',
  'font/woff2': 'woff2',
  'image/avif': 'avif',
  'image/bmp': 'bmp',
  'image/gif': 'gif',
  'image/heic': 'heic',
  'image/jpeg': 'jpg jpeg',
  'image/png': 'png apng',
  'image/svg+xml': 'svg',
  'image/tiff': 'tiff tif',
  'image/webp': 'webp',
  'text/css': 'css',
  'text/csv': 'csv',
  'text/html': 'html htm',
  'text/javascript': 'js mjs',
  'text/markdown': 'md',
  'text/plain': 'txt',
  'video/mp4': 'mp4 m4v',
  'video/ogg': 'ogv',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
  'video/x-matroska': 'mkv',
}

export function extensionOf(mediaType: string): string {
  return EXTENSIONS[mediaType]?.split(' ')[0] ?? 'bin'
}

const MEDIA_TYPE_BY_EXTENSION = new Map(
  Object.entries(EXTENSIONS).flatMap(([mediaType, extensions]) =>
    extensions.split(' ').map(extension => [extension, mediaType] as const),
  ),
)

export function mediaTypeForExtension(extension: string): string | undefined {
  return MEDIA_TYPE_BY_EXTENSION.get(extension)
}
