import { createHash, randomBytes } from 'node:crypto'
import { lstatSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { cpus, homedir, hostname, totalmem, userInfo } from 'node:os'
import path from 'node:path'

/*
 * Which processes of this machine still run, and which of them may write a project now. The system closes the sockets of
 * a process that ends, however it does, so an open one proves what neither a process number nor an age can: numbers are
 * used again, and a long copy may have begun before whoever asks. Sockets lie outside the project, so that no
 * synchronised folder carries them to another machine, and nobody but this user can call them.
 */

/** Not every system has each trait, or tells. */
function told<Trait>(read: () => Trait): Trait | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}

/** What tells this machine from others that have the same folder. It must not change with its network. */
function machineTraits(): string {
  const id = told(() => readFileSync('/etc/machine-id', 'utf8').trim())
  if (id) return id
  const [name] = told(hostname)?.split('.') ?? []
  return JSON.stringify([name, told(() => userInfo().username), told(() => cpus()[0]?.model), totalmem()])
}

const digest = (text: string, length: number) =>
  createHash('sha256').update(text).digest('hex').slice(0, length)

const MACHINE_LENGTH = 8
/** Of another user's processes nobody can know more than of another machine's. */
const thisMachine = digest(`${process.getuid?.()} ${machineTraits()}`, MACHINE_LENGTH)
const thisProcess = thisMachine + randomBytes(6).toString('hex')

/** Windows has a place of its own for sockets, where the name goes with its process. Elsewhere they are files, which stay. */
const AS_FILES = process.platform !== 'win32'

const SOCKETS = '.local/state/corvana'
/** A longer path would be cut off, without a word. */
const MAX_FOLDER_BYTES = 103 - '/~'.length - thisProcess.length - '-12345678'.length
let folder: string | undefined
/** Only this user may enter it, and all his instances find it, whatever their environment says. */
function socketFolder(): string {
  if (folder) return folder
  const places = [told(() => userInfo().homedir), homedir()].map(home => path.join(home ?? '', SOCKETS))
  folder = places.find(
    place =>
      path.isAbsolute(place) &&
      Buffer.byteLength(place) <= MAX_FOLDER_BYTES &&
      told(() => mkdirSync(place, { recursive: true, mode: 0o700 }) ?? place),
  )
  if (!folder) throw new Error('There is no folder for sockets.')
  return folder
}

const addressOf = (name: string): string =>
  AS_FILES
    ? path.join(socketFolder(), name)
    : `\\\\.\\pipe\\corvana-${digest(`${process.env.USERNAME} ${name}`, 24)}`

/** False when somebody else has the name, which only Windows says. Elsewhere each is used once. */
function listen(name: string, server: Server): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    )
    // One that doesn't answer yet would be taken for a dead one.
    const early = addressOf(AS_FILES ? `~${name}` : name)
    server.listen(early, () => resolve(true))
    server.unref()
    if (AS_FILES && server.listening) renameSync(early, addressOf(name))
  })
}

/** Undefined when nobody is there any more. */
function call(name: string): Promise<Socket | undefined> {
  return new Promise((resolve, reject) => {
    const address = addressOf(name)
    const socket = connect(address)
    socket.once('connect', () => resolve(socket))
    socket.once('error', (error: NodeJS.ErrnoException) => {
      // Its process was killed. Nobody will use the name again, so whoever comes may clear it away.
      if (error.code === 'ECONNREFUSED' && AS_FILES) rmSync(address, { force: true })
      if (error.code === 'ECONNREFUSED' || error.code === 'ENOENT') resolve(undefined)
      else reject(error)
    })
  })
}

let isShown = false

/** The name under which this process notes what it is working on. Others see from it when it has ended. */
export function processName(): string {
  if (isShown) return thisProcess
  isShown = true
  const server = createServer(socket => socket.destroy())
  listen(thisProcess, server).catch(error =>
    console.warn('[corvana] Other instances can’t see that this one runs:', error),
  )
  if (AS_FILES) {
    told(clearLeftovers)
    process.once('exit', () => told(() => rmSync(addressOf(thisProcess), { force: true })))
  }
  return thisProcess
}

/** What processes have left that were killed. One that has just begun may not answer yet. */
function clearLeftovers(): void {
  for (const name of readdirSync(socketFolder())) {
    const isOurs = name.replace('~', '').startsWith(thisMachine)
    if (!isOurs || Date.now() - lstatSync(addressOf(name)).mtimeMs < 60_000) continue
    call(name).then(
      socket => socket?.destroy(),
      () => {},
    )
  }
}

/** Whether a process goes on with what it has noted; undefined for one of another machine, which nobody here can know. */
export async function isProcessAlive(name: string): Promise<boolean | undefined> {
  if (name === thisProcess) return true
  if (!name.startsWith(thisMachine)) return undefined
  try {
    const socket = await call(name)
    socket?.destroy()
    return socket !== undefined
  } catch {
    // Who can't be asked may be there.
    return true
  }
}

/** No save takes as long. Whoever still holds the name then is stuck, which must not keep others from saving. */
const LONGEST_WAIT_MS = 30_000

/** Saves often follow one another, and to take the name anew takes longer than to store a small picture. */
const KEPT_MS = 20

interface HeldName {
  socket: string
  server: Server
  /** Those of other processes who wait for it. */
  waiting: Set<Socket>
}

/** Names that this process still has, though nobody in it works under them: who calls for one gets it at once. */
const kept = new Map<string, HeldName>()

/** Runs the work while no other process of this machine runs some under the same name. */
export async function inTurnOfProcesses<T>(name: string, work: () => Promise<T>): Promise<T> {
  const own = kept.get(name)
  kept.delete(name)
  const held =
    own ??
    (await takeName(name).catch(error => {
      // The work is the user's. Without sockets there is at least the order within this process.
      console.warn('[corvana] Other instances can’t be kept waiting:', error)
      return undefined
    }))
  try {
    return await work()
  } finally {
    if (held && held.waiting.size > 0) giveUp(held)
    else if (held) {
      kept.set(name, held)
      setTimeout(() => giveUpKept(name, held), KEPT_MS).unref()
    }
  }
}

function giveUp({ socket, server, waiting }: HeldName): void {
  if (AS_FILES) rmSync(addressOf(socket), { force: true })
  server.close()
  for (const socket of waiting) socket.destroy()
}

function giveUpKept(name: string, held: HeldName): void {
  if (kept.get(name) !== held) return
  kept.delete(name)
  giveUp(held)
}

/**
 * Whoever wants the name opens a socket for it and looks for others who have done so. So of two at least one sees the
 * other, and nobody ever has to take away what somebody else may just have made.
 */
async function takeName(name: string): Promise<HeldName | undefined> {
  const common = thisMachine + digest(name, 12)
  /** Nearly always there is nobody to wait for. */
  let give: AbortSignal | undefined
  for (;;) {
    const waiting = new Set<Socket>()
    const server = createServer(socket => {
      waiting.add(socket)
      socket.on('error', () => {}).on('close', () => waiting.delete(socket))
      giveUpKept(name, held)
    })
    const own = AS_FILES ? `${common}-${randomBytes(4).toString('hex')}` : common
    const held = { socket: own, server, waiting }
    let isOpen = await listen(own, server)
    for (const other of isOpen ? othersOf(common, own) : [own]) {
      // Refused in another way than by silence, the call came just when the holder was done.
      const holder = await call(other).catch(() => undefined)
      if (!holder) continue
      // Of two who come at once the first by name stays, and the other begins anew.
      if (isOpen && other < own) {
        isOpen = false
        giveUp(held)
      }
      give ??= AbortSignal.timeout(LONGEST_WAIT_MS)
      // It hangs up when it is done.
      await hungUp(holder, give)
      if (give.aborted) {
        if (isOpen) giveUp(held)
        console.warn('[corvana] Another instance has been saving for too long. This one goes on.')
        return undefined
      }
      if (!isOpen) break
    }
    if (isOpen) return held
  }
}

const othersOf = (common: string, own: string): string[] =>
  AS_FILES ? readdirSync(socketFolder()).filter(name => name.startsWith(common) && name !== own) : []

function hungUp(socket: Socket, signal: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    const stop = () => socket.destroy()
    signal.addEventListener('abort', stop, { once: true })
    socket.resume()
    socket.on('error', () => {})
    socket.once('close', () => {
      signal.removeEventListener('abort', stop)
      resolve()
    })
  })
}
