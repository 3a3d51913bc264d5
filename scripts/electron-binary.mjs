import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))
const folder = path.join(root, 'node_modules/electron')
const failure = path.join(root, '.cache/electron-download-failed')

/** How long a start waits for the download before it goes on without. */
const PATIENCE_MS = 60_000
/** A machine that couldn't download it is not asked again before tomorrow. */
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

/** Electron's program, downloaded if that is quickly done; nothing where it can't be had. */
export async function electronBinary() {
  const present = installed()
  if (present) return present
  if (existsSync(failure) && Date.now() - statSync(failure).mtimeMs < RETRY_AFTER_MS) return undefined
  console.log('Downloading Electron')
  const download = spawn(process.execPath, [path.join(folder, 'install.js')], {
    stdio: 'ignore',
    timeout: PATIENCE_MS,
  })
  await new Promise(resolve => download.once('exit', resolve))
  const program = installed()
  if (!program) {
    mkdirSync(path.dirname(failure), { recursive: true })
    writeFileSync(failure, '')
  }
  return program
}
