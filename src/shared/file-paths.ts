/** Paths as text, for pages: they know no file system, and a path may carry either separator. */

const TRAILING_SEPARATORS = /[\\/]+$/

export function withoutTrailingSeparators(path: string): string {
  return path.replace(TRAILING_SEPARATORS, '')
}

export function lastPathSegment(path: string): string {
  return withoutTrailingSeparators(path).split(/[\\/]/).at(-1) || path
}

export function parentPath(path: string): string {
  const trimmed = withoutTrailingSeparators(path)
  return trimmed.slice(0, Math.max(trimmed.lastIndexOf('/'), trimmed.lastIndexOf('\\'), 0))
}

/** The folders between a root and an entry below it, outermost first. */
export function ancestorDirectoryPaths(root: string, path: string): string[] {
  const base = withoutTrailingSeparators(root)
  const separator = path[base.length]
  if (!path.startsWith(base) || (separator !== '/' && separator !== '\\')) return []
  const folders: string[] = []
  let folder = base
  for (const segment of path
    .slice(base.length + 1)
    .split(separator)
    .slice(0, -1)) {
    folder += separator + segment
    folders.push(folder)
  }
  return folders
}

export function isPathInsideRoot(root: string, path: string): boolean {
  if (path === root) return true
  const base = withoutTrailingSeparators(root).replaceAll('\\', '/')
  return path.replaceAll('\\', '/').startsWith(`${base}/`)
}

export function isStrictlyInsidePath(parent: string, child: string): boolean {
  const base = withoutTrailingSeparators(parent)
  const separator = base.includes('\\') ? '\\' : '/'
  return withoutTrailingSeparators(child) !== base && child.startsWith(base + separator)
}

/** Where a path leads after a folder or file that it names, or lies in, has moved. */
export function rebasePath(path: string, oldRoot: string, newRoot: string): string {
  if (path !== oldRoot && !isStrictlyInsidePath(oldRoot, path)) return path
  return withoutTrailingSeparators(newRoot) + path.slice(withoutTrailingSeparators(oldRoot).length)
}
