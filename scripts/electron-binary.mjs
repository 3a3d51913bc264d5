import { spawn, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))
const folder = path.join(root, 'node_modules/electron')
const downloads = path.join(root, '.cache/electron-download')
const failure = path.join(root, '.cache/electron-download-failed')

/** A download from which nothing comes for so long is given up. One that is merely slow goes on. */
const PATIENCE_MS = 60_000
/** A machine that can do without it is not asked again before tomorrow. */
const RETRY_AFTER_MS = 24 * 60 * 60 * 1000

function installed() {
  try {
    const program = path.join(folder, 'dist', readFileSync(path.join(folder, 'path.txt'), 'utf8'))
    return existsSync(program) ? program : undefined
  } catch {
    // Never downloaded.
    return undefined
  }
}

/** Electron's program, downloaded if need be; nothing where it can't be had or can't run. */
export async function electronBinary({ hasStandIn }) {
  const program = installed() ?? (await downloaded(hasStandIn))
  return program && canRun(program) ? program : undefined
}

/** Small Linux installations lack some of the desktop's libraries. */
function canRun(program) {
  if (process.platform !== 'linux') return true
  const { stdout } = spawnSync('ldd', [program], { encoding: 'utf8' })
  const missing = [...(stdout ?? '').matchAll(/(\S+) => not found/g)].map(([, library]) => library)
  // It looks for either of these itself while it starts, and ends without them.
  if (!['libgtk-3.so.0', 'libgtk-4.so.1'].some(canLoad)) missing.push('GTK')
  if (missing.length > 0) console.log(`Electron can't run here without ${missing.join(', ')}.`)
  return missing.length === 0
}

/** Whether the system finds a library. Node then complains of something else: that it is no module of its own. */
function canLoad(library) {
  const attempt = `process.dlopen({ exports: {} }, '${library}')`
  const { stderr } = spawnSync(process.execPath, ['-e', attempt], { encoding: 'utf8' })
  return !/cannot open shared object/.test(stderr ?? '')
}

async function downloaded(hasStandIn) {
  const failedLately = existsSync(failure) && Date.now() - statSync(failure).mtimeMs < RETRY_AFTER_MS
  if (hasStandIn && failedLately) return undefined
  const reason = await download()
  const program = installed()
  if (program) return program
  console.error(`Electron could not be downloaded${reason ? `: ${reason}` : '.'}`)
  writeFileSync(failure, '')
  return undefined
}

/** Resolves when the attempt is over, with what the installer complained of. */
async function download() {
  rmSync(downloads, { recursive: true, force: true })
  mkdirSync(downloads, { recursive: true })
  console.log('Downloading Electron')
  const installer = spawn(process.execPath, [path.join(folder, 'install.js')], {
    stdio: ['ignore', 'ignore', 'pipe'],
    // A folder of its own for the unfinished file shows how far it is.
    env: {
      ...process.env,
      TMPDIR: downloads,
      TEMP: downloads,
      TMP: downloads,
      ELECTRON_GET_NO_PROGRESS: '1',
    },
  })
  let complaint = ''
  installer.stderr.setEncoding('utf8').on('data', text => {
    complaint += text
  })
  let size = 0
  let lastProgress = Date.now()
  const watch = setInterval(() => {
    const now = sizeOf(downloads)
    if (now !== size) {
      size = now
      lastProgress = Date.now()
      if (process.stdout.isTTY) process.stdout.write(`\r${Math.round(size / 2 ** 20)} MB `)
    } else if (Date.now() - lastProgress > PATIENCE_MS) {
      complaint ||= 'nothing has come for a minute'
      installer.kill()
    }
  }, 500)
  await new Promise(resolve => installer.once('close', resolve))
  clearInterval(watch)
  if (size > 0 && process.stdout.isTTY) process.stdout.write('\n')
  rmSync(downloads, { recursive: true, force: true })
  return complaint.trim().split('\n')[0]
}

function sizeOf(directory) {
  try {
    return readdirSync(directory, { recursive: true, withFileTypes: true })
      .filter(entry => entry.isFile())
      .reduce((sum, entry) => sum + statSync(path.join(entry.parentPath, entry.name)).size, 0)
  } catch {
    // It was moved to its place in this moment.
    return 0
  }
}

/** What Chromium has to be told about this machine. */
export function electronFlags(program) {
  if (process.platform !== 'linux') return []
  const flags = []
  const helper = path.join(path.dirname(program), 'chrome-sandbox')
  // Chromium refuses its sandbox to root, and ends at once where it can't have it.
  if (process.getuid() === 0) flags.push('--no-sandbox')
  else if (!canSandbox(helper)) {
    console.log(`This system denies Chromium its sandbox, so Corvana's pages run without it. To let them have it:
  sudo chown root:root '${helper}' && sudo chmod 4755 '${helper}'`)
    flags.push('--no-sandbox')
  }
  // Under Wayland no program may place its windows, and Corvana's menus and dialogs are windows. X11's also run there.
  if (process.env.WAYLAND_DISPLAY && process.env.DISPLAY) flags.push('--ozone-platform=x11')
  return flags
}

/** By its helper, when that has root's rights, or by a namespace of its own, which some distributions forbid. */
function canSandbox(helper) {
  const { mode = 0, uid } = statSync(helper, { throwIfNoEntry: false }) ?? {}
  if (uid === 0 && (mode & 0o4001) === 0o4001) return true
  const setting = name => {
    try {
      return readFileSync(`/proc/sys/${name}`, 'utf8').trim()
    } catch {
      // This kernel knows no such limit.
      return undefined
    }
  }
  return (
    setting('kernel/apparmor_restrict_unprivileged_userns') !== '1' &&
    setting('kernel/unprivileged_userns_clone') !== '0' &&
    setting('user/max_user_namespaces') !== '0'
  )
}
