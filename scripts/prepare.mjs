/**
 * Installs what the application needs and this machine lacks, so that `npm start` and `npm test` work on a fresh
 * clone. It uses nothing but Node itself, and looks only at files when everything is there.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { accessSync, constants, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))
const onPath = program =>
  (process.env.PATH ?? '').split(path.delimiter).some(folder => {
    try {
      accessSync(path.join(folder, program), constants.X_OK)
      return true
    } catch {
      return false
    }
  })

const BROWSERS = JSON.parse(readFileSync(path.join(root, 'src/desktop-host/browsers.json'), 'utf8'))

/** One that can show a window, and not only pages without any. */
export const windowBrowser = () => BROWSERS.find(file => !file.endsWith('headless-shell') && existsSync(file))

const canInstall = () => onPath('apt-get') && process.getuid?.() === 0

/** Debian's packages, each with what tells that it is there. */
const BROWSER = [
  {
    name: 'chromium-headless-shell',
    // A whole Chromium will do, but keeps pages awake that nobody sees, and asks for some that were refused.
    present: () =>
      Boolean(process.env.CORVANA_BROWSER) ||
      BROWSERS.slice(0, canInstall() ? 1 : undefined).some(existsSync),
  },
  {
    name: 'fonts-noto-color-emoji',
    present: () => existsSync('/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf'),
  },
  {
    name: 'fonts-noto-cjk',
    present: () => existsSync('/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc'),
  },
]

const WINDOW = { name: 'chromium', present: () => Boolean(windowBrowser()) }

const options = { cwd: root, stdio: 'inherit' }
/** On Windows npm is a batch file, which only the command processor can start. */
const startNpm = (words, more) =>
  process.platform === 'win32'
    ? spawnSync(`npm ${words.join(' ')}`, { ...options, ...more, shell: true })
    : spawnSync('npm', words, { ...options, ...more })
const npm = words => startNpm(words).status === 0

/** Begins to install them, and answers what waits for the end: npm's packages can come meanwhile. */
function systemPackages(wanted) {
  if (process.platform !== 'linux') return
  const missing = wanted.filter(({ present }) => !present()).map(({ name }) => name)
  if (missing.length === 0) return
  const byHand = `apt-get install ${missing.join(' ')}`
  if (!canInstall()) {
    console.error(`Corvana needs ${missing.join(', ')}. Install them and start again:\n  sudo ${byHand}`)
    process.exit(1)
  }
  console.log(`Installing ${missing.join(', ')}`)
  process.env.DEBIAN_FRONTEND ??= 'noninteractive'
  // The lists of a fresh machine are empty. An update that fails for one source may still have served the others.
  const commands = `apt-get update -qq; apt-get install -y -qq --no-install-recommends ${missing.join(' ')}`
  const ended = once(spawn('sh', ['-c', commands], options), 'exit')
  return async () => {
    const [code] = await ended
    if (code === 0) return
    console.error(`The installation failed. Try it by hand: ${byHand}`)
    process.exit(1)
  }
}

/** Whether every package that the lock demands on each machine is there in its version. */
function packagesArePresent() {
  try {
    const read = file => JSON.parse(readFileSync(path.join(root, file), 'utf8')).packages
    const wanted = read('package-lock.json')
    const installed = read('node_modules/.package-lock.json')
    return Object.entries(wanted).every(
      ([place, { version, optional }]) => !place || optional || installed[place]?.version === version,
    )
  } catch {
    // No packages at all yet.
    return false
  }
}

/** npm prefers this one to `package-lock.json`. It is there only while a fresh clone gets its packages. */
const addressedLock = path.join(root, 'npm-shrinkwrap.json')

/**
 * The lock says which packages, and not where they lie, so npm would ask the registry about each before it loads it:
 * a third of the time that a fresh clone takes. They lie in the same place of every registry.
 */
function installAll(words) {
  try {
    const [registry] = startNpm(['config', 'get', 'registry'], {
      stdio: 'pipe',
      encoding: 'utf8',
    }).stdout.match(/http\S+/)
    const lock = JSON.parse(readFileSync(path.join(root, 'package-lock.json'), 'utf8'))
    for (const [place, entry] of Object.entries(lock.packages)) {
      if (!place) continue
      const name = entry.name ?? place.slice(place.lastIndexOf('node_modules/') + 'node_modules/'.length)
      const file = `${name}/-/${path.posix.basename(name)}-${entry.version}.tgz`
      entry.resolved ??= `${registry.replace(/\/$/, '')}/${file}`
    }
    writeFileSync(addressedLock, JSON.stringify(lock))
    if (npm(['ci', ...words])) return true
    console.log('Once more, asking where each package lies')
  } catch {
    // npm finds them by itself, too.
  } finally {
    rmSync(addressedLock, { force: true })
  }
  return npm(['ci', ...words])
}

export async function prepare({ browser = true, window = false } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number)
  // Those before lack what the build and the installation of Electron use.
  if (major < 20 || (major === 20 && minor < 19) || major === 21 || (major === 22 && minor < 12)) {
    console.error(`Corvana needs Node 20.19, 22.12 or newer; this is ${process.version}.`)
    process.exit(1)
  }
  // Nobody is asked to install the window by hand: any browser can show the application as well.
  const wanted = window && process.getuid?.() === 0 ? [...BROWSER, WINDOW] : BROWSER
  const browserIsThere = browser && systemPackages(wanted)
  if (!packagesArePresent()) {
    console.log('Installing the packages')
    // One that was ended in the middle has left its own.
    rmSync(addressedLock, { force: true })
    // A shell in which NODE_ENV is "production" would leave out what builds the application.
    const words = ['--include=dev', '--no-audit', '--no-fund', '--loglevel=error']
    const fresh = !existsSync(path.join(root, 'node_modules'))
    if (!(fresh ? installAll(words) : npm(['install', ...words]))) process.exit(1)
  }
  if (browserIsThere) await browserIsThere()
}
