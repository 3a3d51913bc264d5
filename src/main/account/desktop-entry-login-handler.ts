import { execFile } from 'node:child_process'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { promisify } from 'node:util'
import { appPaths } from '../base/app-paths.ts'
import type { DevelopmentLoginHandler } from './development-login-handler.ts'

const run = promisify(execFile)

const NAME = 'corvana-development-login.desktop'

/**
 * On Linux a link belongs to a desktop entry, which an installation brings and a development run lacks. This one starts
 * the same program once more; the second start hands the link to this one and ends.
 */
export async function createDesktopEntryLoginHandler(scheme: string): Promise<DevelopmentLoginHandler> {
  const mediaType = `x-scheme-handler/${scheme}`
  const data = process.env.XDG_DATA_HOME || path.join(appPaths().home, '.local/share')
  const file = path.join(data, 'applications', NAME)
  const previous = await run('xdg-mime', ['query', 'default', mediaType]).then(
    ({ stdout }) => stdout.trim(),
    // So says KDE that there is none.
    () => '',
  )
  return {
    async activate() {
      // A link that this run was started with would come before each new one.
      const words = process.argv.slice(1).filter(word => !word.startsWith(`${scheme}:`))
      const command = [process.execPath, ...process.execArgv, ...words]
      await mkdir(path.dirname(file), { recursive: true })
      await writeFile(file, desktopEntry(mediaType, command))
      await run('xdg-mime', ['default', NAME, mediaType])
    },
    async dispose() {
      await rm(file, { force: true })
      if (previous && previous !== NAME) await run('xdg-mime', ['default', previous, mediaType])
    },
  }
}

function desktopEntry(mediaType: string, command: readonly string[]): string {
  const words = command.map(word => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`)
  return `[Desktop Entry]
Type=Application
Name=Corvana Development Login
NoDisplay=true
MimeType=${mediaType};
Exec=${words.join(' ').replaceAll('\\', '\\\\')} %u
`
}
