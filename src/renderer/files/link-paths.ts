import { resolvePath } from '../../shared/file-paths.ts'
import { fileOpenTarget } from '../../shared/file-types.ts'

/** Which file a link means. Agents write paths in many forms, often with the line that they speak of. */

const SCHEME = /^[a-z][a-z\d+.-]*:/i
const DRIVE = /^[a-z]:[\\/]/i
const SLASH_BEFORE_DRIVE = /^\/(?=[a-z]:[\\/])/i

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // A lone percent sign is part of the name.
    return text
  }
}

/** `notes.md:42`, `notes.md:42:7`, `notes.md:42-51` and `notes.md#L42` name a line; `tel:42` doesn't. */
function withoutLine(path: string): string {
  const file = path.replace(/(?::\d+(?:[:-]\d+)?|#L\d+(?:C\d+)?(?:-L?\d+(?:C\d+)?)?)$/, '')
  return /[./\\]/.test(file) ? file : path
}

/** The absolute path that an address names, without its line. */
export function localFilePathFromHref(href: string): string | undefined {
  if (href.startsWith('//')) return undefined
  if (/^file:/i.test(href)) {
    if (!URL.canParse(href)) return undefined
    const { host, pathname } = new URL(href)
    if (host && host !== 'localhost') return undefined
    return withoutLine(decode(pathname).replace(SLASH_BEFORE_DRIVE, '')) || undefined
  }
  const path = decode(href).replace(SLASH_BEFORE_DRIVE, '')
  return path.startsWith('/') || DRIVE.test(path) ? withoutLine(path) : undefined
}

export function fileUrlForPath(path: string): string {
  const address = path.replaceAll('\\', '/').split('/').map(encodeURIComponent).join('/')
  // The colon of a drive stays as it is.
  return `file://${DRIVE.test(path) ? `/${address.replace('%3A', ':')}` : address}`
}

/** The address of a relative link without its line; undefined for one that leads elsewhere. */
function relativeAddress(href: string): string | undefined {
  const address = withoutLine(decode(href.replace(/[?#].*$/s, '')))
  return !address || address.startsWith('//') || SCHEME.test(address) ? undefined : address
}

/** What a link written in a file of this folder leads to. */
export function resolveRelativeLink(href: string, baseDirectory: string): string | undefined {
  const local = localFilePathFromHref(href)
  if (local !== undefined) return local
  const address = relativeAddress(href)
  // The dot keeps it relative: two backslashes at its start would name another machine.
  return address && resolvePath(baseDirectory, `./${address.replaceAll('\\', '/')}`)
}

export function canOpenInTask(fileName: string): boolean {
  return fileName !== '' && fileOpenTarget({ fileName, kind: 'file' }) !== null
}

/** The absolute path behind a relative link to something that a Task can show. */
export function rewriteRelativeFileLink(url: string, workspacePath: string): string | undefined {
  if (localFilePathFromHref(url) !== undefined) return undefined
  const name = relativeAddress(url)?.split(/[\\/]/).at(-1)
  return name && canOpenInTask(name) ? resolveRelativeLink(url, workspacePath) : undefined
}
