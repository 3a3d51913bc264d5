import { createHash, randomBytes } from 'node:crypto'
import { readFileSync, rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { cpus, hostname, tmpdir, totalmem, userInfo } from 'node:os'
import path from 'node:path'

/*
 * Which processes of this machine still run, and which of them may write a project now. The system closes the sockets of
 * a process that ends, however it does, so an open one proves what neither a process number nor an age can: numbers are
 * used again, and a long copy may have begun before whoever asks. Sockets lie outside the project, so that no
 * synchronised folder carries them to another machine.
 */

/** What tells this machine from others that have the same folder. It must not change with its network. */
function machineTraits(): string {
  // Not every system has each of them, or tells.
  const told = <Trait>(read: () => Trait): Trait | undefined => {
    try {
      return read()
    } catch {
      return undefined
    }
  }
  const id = told(() => readFileSync('/etc/machine-id', 'utf8').trim())
  if (id) return id
  const [name] = told(hostname)?.split('.') ?? []
  return JSON.stringify([name, told(() => userInfo().username), told(() => cpus()[0]?.model), totalmem()])
}

const digest = (text: string, length: number) =>
  createHash('sha256').update(text).digest('hex').slice(0, length)

const MACHINE_LENGTH = 8
const thisMachine = digest(machineTraits(), MACHINE_LENGTH)
const thisProcess = thisMachine + randomBytes(6).toString('hex')

function socketOf(name: string): string {
  const user = process.getuid?.() ?? process.env.USERNAME
  const socket = `corvana-${digest(`${user} ${name}`, 24)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${socket}`
  // Linux keeps such names apart from files, so that none is left over.
  return process.platform === 'linux' ? `\0${socket}` : path.join(tmpdir(), `${socket}.sock`)
}

/** Undefined when somebody else has the name. */
function listen(address: string, server: Server): Promise<Server | undefined> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error),
    )
    server.listen(address, () => resolve(server))
    server.unref()
  })
}

/** A socket whose process was killed refuses; that of one which has ended in order is gone. */
function call(address: string): Promise<Socket | 'gone' | 'refused'> {
  return new Promise((resolve, reject) => {
    const socket = connect(address)
    socket.once('connect', () => resolve(socket))
    socket.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ECONNREFUSED') resolve('refused')
      else if (error.code === 'ENOENT') resolve('gone')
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
  listen(socketOf(thisProcess), server).catch(error =>
    console.warn('[corvana] Other instances can’t see that this one runs:', error),
  )
  return thisProcess
}

/** Whether a process goes on with what it has noted; undefined for one of another machine, which nobody here can know. */
export async function isProcessAlive(name: string): Promise<boolean | undefined> {
  if (name === thisProcess) return true
  if (!name.startsWith(thisMachine)) return undefined
  try {
    const socket = await call(socketOf(name))
    if (typeof socket === 'string') return false
    socket.destroy()
    return true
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

function giveUp({ server, waiting }: HeldName): void {
  server.close()
  for (const socket of waiting) socket.destroy()
}

function giveUpKept(name: string, held: HeldName): void {
  if (kept.get(name) !== held) return
  kept.delete(name)
  giveUp(held)
}

async function takeName(name: string): Promise<HeldName | undefined> {
  const address = socketOf(name)
  /** Nearly always there is nobody to wait for. */
  let give: AbortSignal | undefined
  while (!give?.aborted) {
    const waiting = new Set<Socket>()
    const server = createServer(socket => {
      waiting.add(socket)
      socket.on('error', () => {}).on('close', () => waiting.delete(socket))
      giveUpKept(name, held)
    })
    const held = { server, waiting }
    if (await listen(address, server)) return held
    give ??= AbortSignal.timeout(LONGEST_WAIT_MS)
    // Refused in any other way, the call came just when the holder was done.
    const holder = await call(address).catch(() => 'gone' as const)
    // It hangs up when it is done.
    if (typeof holder === 'object') await hungUp(holder, give)
    // Where sockets are files, that of a killed process has to be taken away.
    else if (holder === 'refused' && path.isAbsolute(address)) rmSync(address, { force: true })
  }
  console.warn('[corvana] Another instance has been saving for too long. This one goes on.')
  return undefined
}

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
