import { existsSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'

/** Where the built parts of the application lie, beside the main process's own file. */
export interface AppFiles {
  /** The folder of the application's package, with what is read as it stands: prompts and images. */
  root: string
  icon: string
  bridgeScript: string
  /** Runs before the page in windows that show a stranger's page alone. */
  closedPageScript: string
  /** Makes Word files and spreadsheets, on a thread of its own. */
  exportWriter: string
  /** The one page that every application window loads; a query chooses which window's root it mounts. */
  page: string
}

let files: AppFiles | undefined

/** The entry tells its own place: the bundler may put any other module into another folder. */
export function locateAppFiles(mainModuleUrl: string): void {
  const dist = path.dirname(path.dirname(fileURLToPath(mainModuleUrl)))
  let root = dist
  // A build may lie deeper in the package than usual.
  while (!existsSync(path.join(root, 'package.json')) && root !== path.dirname(root))
    root = path.dirname(root)
  files = {
    root,
    icon: path.join(root, 'src/assets/corvana.png'),
    bridgeScript: path.join(dist, 'bridge', 'bridge.cjs'),
    closedPageScript: path.join(dist, 'closed-page', 'closed-page.cjs'),
    exportWriter: path.join(dist, 'main', 'export-writer.js'),
    page: path.join(dist, 'renderer', 'index.html'),
  }
}

export function appFiles(): AppFiles {
  if (!files) throw new Error('The application files are not located yet.')
  return files
}

/** Windows load this very address. The platform makes another one of a path in which a per cent sign stands. */
export function trustedRendererUrl(): string {
  return pathToFileURL(appFiles().page).href
}

/** Chromium writes the letter of a Windows drive as a capital, Node as whoever started us has typed it. */
const fileOf = (url: URL): string => fileURLToPath(url).replace(/^\/?[a-z]:/, drive => drive.toUpperCase())

/** Query and fragment don't count: overlay windows show the same page with a query. */
export function isSameAppPage(url: string, trustedUrl: string): boolean {
  try {
    const shown = new URL(url)
    const trusted = new URL(trustedUrl)
    if (trusted.protocol === 'http:' || trusted.protocol === 'https:') return shown.origin === trusted.origin
    if (trusted.protocol !== 'file:' || shown.protocol !== 'file:') return false
    return fileOf(shown) === fileOf(trusted)
  } catch {
    return false
  }
}
