/*
 * Gives a development run on macOS a way to receive links of its own scheme. It compiles a small
 * AppleScript application, declares the scheme in its Info.plist, then signs and registers it;
 * activate makes it the default handler. A link opened by the system goes from there through curl
 * and a Unix socket to the server in this process, which was given receive. Setup and activation
 * put their reversals on one undo list, which dispose works through.
 */
import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { chmod, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { promisify } from 'node:util'
import { appPaths } from '../base/app-paths.ts'
import { serveLoginCallbacks } from './login-callback-server.ts'

const run = promisify(execFile)

/**
 * A letter first, then letters, digits, plus, dot or hyphen: "my-app" passes, "1app" and "app:"
 * don't.
 */
export const URL_SCHEME_PATTERN = /^[a-z][a-z\d+.-]*$/i

const NAME = 'Corvana Development Login'
const IDENTIFIER_PREFIX = 'app.corvana.development-login.'
const LSREGISTER_PATH =
  '/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister'

export interface DevelopmentLoginHandler {
  /** Makes the small application the one that the system gives our links to. */
  activate(): Promise<void>
  /** Gives the links back to whoever had them before, and leaves nothing behind. */
  dispose(): Promise<void>
}

/**
 * Builds a small application that is the system's handler of our links and passes each to this process, which can't be
 * one: macOS knows applications by their bundles, and while developing there is none.
 */
export async function createDevelopmentLoginHandler(
  scheme: string,
  receive: (link: string) => void,
): Promise<DevelopmentLoginHandler> {
  if (!URL_SCHEME_PATTERN.test(scheme)) throw new Error('Invalid desktop callback scheme.')
  // Random for each run, so that comparing, restoring and terminating concern this run's
  // application and not that of another.
  const identifier = `${IDENTIFIER_PREFIX}${randomBytes(8).toString('hex')}`
  /** What was done so far, the last first. */
  const undo: (() => unknown)[] = []
  const dispose = async () => {
    // The list is emptied before the first step runs, so a second call repeats nothing.
    for (const step of undo.splice(0)) {
      try {
        await step()
      } catch {
        // The other steps still have to be undone.
      }
    }
  }

  try {
    const temporary = await mkdtemp(path.join(appPaths().temp, 'cv-auth-'))
    undo.unshift(() => rm(temporary, { force: true, recursive: true }))
    // macOS allows about 104 bytes for a socket's path, so the names here have to stay short.
    const socket = path.join(temporary, 'callback.sock')
    const home = path.join(appPaths().home, 'Library', 'Application Support', NAME)
    await mkdir(home, { mode: 0o700, recursive: true })
    // The mode given to mkdir does nothing for a folder that already exists.
    await chmod(home, 0o700)
    const folder = await mkdtemp(path.join(home, 'handler-'))
    undo.unshift(() => rm(folder, { force: true, recursive: true }))
    const bundle = path.join(folder, `${NAME}.app`)
    undo.unshift(await serveLoginCallbacks(socket, scheme, receive))

    const source = path.join(temporary, 'callback.applescript')
    await writeFile(source, handlerScript(socket))
    // With -s the application stays open after a link, which its idle handler needs.
    await run('/usr/bin/osacompile', ['-s', '-o', bundle, source])
    await describeBundle(path.join(bundle, 'Contents', 'Info.plist'), identifier, scheme)
    // Has to follow the changes to Info.plist, since the signature covers that file. The "-" signs
    // ad hoc, without a certificate.
    await run('/usr/bin/codesign', ['--force', '--sign', '-', bundle])
    await run(LSREGISTER_PATH, ['-f', bundle])
    undo.unshift(() => run(LSREGISTER_PATH, ['-u', bundle]))
    undo.unshift(() => launchServices(TERMINATE, identifier))
  } catch (error) {
    // A setup that fails halfway removes what it had already made before the error goes on.
    await dispose()
    throw error
  }

  let previous: string | undefined
  return {
    async activate() {
      // Undefined means not asked yet, an empty string that there is nobody to give the links back
      // to. A second activate therefore doesn't take this application for its own predecessor.
      if (previous === undefined) {
        const current = await launchServices(READ_HANDLER, scheme)
        previous = current === identifier ? '' : current
        const before = previous
        if (before) {
          // Being first in the list, this runs while the application is still registered; then
          // come terminating, unregistering, the server and the folders.
          undo.unshift(async () => {
            // If another application has become the handler meanwhile, it keeps the links.
            if ((await launchServices(READ_HANDLER, scheme)) === identifier)
              await launchServices(SET_HANDLER, scheme, before)
          })
        }
      }
      const result = await launchServices(SET_HANDLER, scheme, identifier)
      // The system function answers 0 on success, which arrives here as text.
      if (result !== '0') throw new Error(`Cannot register development login: ${result}`)
    },
    dispose,
  }
}

/** Passes links on, and ends by itself once nobody listens any more. */
function handlerScript(socket: string): string {
  // A failing curl raises an AppleScript error. The idle check leaves out --fail, so any HTTP
  // answer counts as a sign of life; no connection, or none within 2 seconds, makes the
  // application quit. It asks again 5 seconds after each success.
  const ask = (options: string) =>
    `do shell script "/usr/bin/curl --silent ${options} --unix-socket " & quoted form of ${JSON.stringify(socket)}`
  return `on open location theLink
  ${ask('--fail --max-time 5')} & " --data-raw " & quoted form of theLink & " http://localhost/callback"
end open location

on idle
  try
    ${ask('--max-time 2')} & " http://localhost/"
  on error
    quit
  end try
  return 5
end idle
`
}

async function describeBundle(plist: string, identifier: string, scheme: string): Promise<void> {
  const values = {
    CFBundleIdentifier: identifier,
    CFBundleURLTypes: [{ CFBundleURLName: 'Corvana development login', CFBundleURLSchemes: [scheme] }],
    LSUIElement: true,
  }
  for (const [key, value] of Object.entries(values)) {
    // One after the other, because each run rewrites the same file.
    await run('/usr/bin/plutil', ['-replace', key, '-json', JSON.stringify(value), plist])
  }
}

const READ_HANDLER = `function run([scheme]) {
  ObjC.import('CoreServices')
  const handler = $.LSCopyDefaultHandlerForURLScheme($(scheme))
  return (handler && ObjC.unwrap(ObjC.castRefToObject(handler))) || ''
}`
const SET_HANDLER = `function run([scheme, identifier]) {
  ObjC.import('CoreServices')
  return String($.LSSetDefaultHandlerForURLScheme($(scheme), $(identifier)))
}`
/**
 * In JavaScript for Automation, naming an Objective-C method that takes no arguments calls it, so
 * terminate needs no parentheses.
 */
const TERMINATE = `function run([identifier]) {
  ObjC.import('AppKit')
  const running = $.NSRunningApplication.runningApplicationsWithBundleIdentifier($(identifier))
  for (const application of ObjC.unwrap(running)) application.terminate
}`

/**
 * The arguments reach the script's run function as a list, so they need no quoting inside the
 * script. Trimming removes the line break that osascript prints, without which the comparisons
 * with '0' and the identifier would fail.
 */
async function launchServices(script: string, ...args: string[]): Promise<string> {
  const { stdout } = await run('/usr/bin/osascript', ['-l', 'JavaScript', '-e', script, ...args])
  return stdout.trim()
}
