/**
 * Paths as text, for code without a file system. Windows takes either slash and either case of the drive letter, and
 * pages join paths with a slash everywhere, so one file may go by several spellings there.
 */

/** Each run of separators is looked at once: links of strangers pass here too. */
const TRAILING_SEPARATORS = /(?<![\\/])[\\/]+$/
const WINDOWS_PATH = /^(?:[a-z]:|\\\\)/i
/** What has no folder above it: "/", "C:" and "C:\". */
const FILE_SYSTEM_ROOT = /^(?:[a-z]:)?[\\/]?$/i

export function withoutTrailingSeparators(path: string): string {
  return path.replace(TRAILING_SEPARATORS, '')
}

/** Either slash counts, because a name may come from a page that knows only what another system calls it. */
export function lastPathSegment(path: string): string {
  return withoutTrailingSeparators(path).split(/[\\/]/).at(-1) || path
}

export function parentPath(path: string): string {
  if (FILE_SYSTEM_ROOT.test(path)) return path
  const trimmed = withoutTrailingSeparators(path)
  const end = Math.max(trimmed.lastIndexOf('/'), WINDOWS_PATH.test(path) ? trimmed.lastIndexOf('\\') : -1)
  const parent = trimmed.slice(0, Math.max(end, 0))
  // A drive without its separator would mean the folder that is current there.
  return FILE_SYSTEM_ROOT.test(parent) ? trimmed.slice(0, end + 1) : parent
}

/** Some disks take accents apart in the names that they are given: a file has one path when made, another when listed. */
export function isSamePath(one: string, other: string): boolean {
  return comparable(one).normalize('NFC') === comparable(other).normalize('NFC')
}

export function isStrictlyInsidePath(parent: string, child: string): boolean {
  return comparable(child).startsWith(`${comparable(parent)}/`)
}

export function isPathInsideRoot(root: string, path: string): boolean {
  return isSamePath(root, path) || isStrictlyInsidePath(root, path)
}

/**
 * Where a path leads that may start from a folder and take detours, as agents and links write it. Paths are compared as
 * text, and "./a.md" would be another file than "a.md".
 */
export function resolvePath(folder: string, path: string): string {
  const isWindows = WINDOWS_PATH.test(folder)
  // Addresses write "/C:/" for a drive, and shells that come from other systems "/c/".
  const given = isWindows ? path.replace(/^\/([a-z]):?(?=\/)/i, '$1:') : path
  const isWhole = given.startsWith('/') || (isWindows && WINDOWS_PATH.test(given))
  const whole = isWhole ? given : `${folder}/${given}`
  const names: string[] = []
  for (const name of whole.split(isWindows ? /[\\/]/ : '/')) {
    if (name === '..') names.pop()
    else if (name !== '.' && name !== '') names.push(name)
  }
  if (!isWindows) return `/${names.join('/')}`
  const start = whole.replace(/[^\\/].*/s, '').replaceAll('/', '\\')
  return start + names.join('\\')
}

/** Each path once, and none that goes along with a folder among them. */
export function topmostPaths(paths: readonly string[]): string[] {
  const distinct = new Set(paths)
  const goesAlong = (path: string): boolean => {
    const parent = parentPath(path)
    return parent !== path && (distinct.has(parent) || goesAlong(parent))
  }
  return [...distinct].filter(path => !goesAlong(path))
}

/** The folders between a root and an entry below it, outermost first. */
export function ancestorDirectoryPaths(root: string, path: string): string[] {
  if (!isStrictlyInsidePath(root, path)) return []
  const separators = WINDOWS_PATH.test(path) ? /[\\/]/g : /\//g
  const start = withoutTrailingSeparators(root).length
  const ends = Array.from(path.matchAll(separators), match => match.index)
  return ends.filter(end => end > start).map(end => path.slice(0, end))
}

/** Where a path leads after a folder or file that it names, or lies in, has moved. */
export function rebasePath(path: string, oldRoot: string, newRoot: string): string {
  if (isSamePath(oldRoot, path)) return newRoot
  if (!isStrictlyInsidePath(oldRoot, path)) return path
  return withoutTrailingSeparators(newRoot) + path.slice(withoutTrailingSeparators(oldRoot).length)
}

function comparable(path: string): string {
  const trimmed = withoutTrailingSeparators(path)
  if (!WINDOWS_PATH.test(path)) return trimmed
  return trimmed.replaceAll('\\', '/').replace(/^[a-z]/, drive => drive.toUpperCase())
}
