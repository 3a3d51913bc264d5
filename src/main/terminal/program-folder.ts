import { execFile } from 'node:child_process'
import { readFileSync, readlinkSync } from 'node:fs'

/** Tells in which folder the programs of a terminal run, each time that it has changed. */
export class ProgramFolder {
  readonly #shell: number
  readonly #tell: (folder: string) => void
  #told: string | undefined
  #isCommandNew = true

  constructor(shell: number, tell: (folder: string) => void) {
    this.#shell = shell
    this.#tell = tell
  }

  /** The shell has been given something to do, which may lead elsewhere. */
  commandGiven(): void {
    this.#isCommandNew = true
  }

  /** Whoever was told has forgotten it. */
  forget(): void {
    this.#told = undefined
    this.#isCommandNew = true
  }

  /** Before the page is sent what the programs print: on Linux the folder comes first, too. */
  look(): void {
    if (process.platform === 'linux') this.#found(folderOnLinux(this.#shell))
    // A program has to be asked there, and that is too much for each line of a build.
    else if (process.platform === 'darwin' && this.#isCommandNew) {
      void folderByLsof(this.#shell).then(folder => this.#found(folder))
    }
    this.#isCommandNew = false
  }

  #found(folder: string | undefined): void {
    if (folder === undefined || folder === this.#told) return
    this.#told = folder
    this.#tell(folder)
  }
}

/** That of the program in the foreground: "(cd docs && make)" leaves the shell where it is. */
function folderOnLinux(shell: number): string | undefined {
  try {
    // After the program's name, which may hold anything: state, parent, group, session, terminal, foreground group.
    const foreground = readFileSync(`/proc/${shell}/stat`, 'utf8').split(')').at(-1)!.trim().split(' ')[5]
    return folderOf(Number(foreground)) ?? folderOf(shell)
  } catch {
    return undefined
  }
}

/** Nothing of a program that has ended, or that runs as somebody else. */
function folderOf(program: number): string | undefined {
  try {
    return readlinkSync(`/proc/${program}/cwd`)
  } catch {
    return undefined
  }
}

function folderByLsof(program: number): Promise<string | undefined> {
  return new Promise(resolve => {
    const options = ['-a', '-d', 'cwd', '-p', String(program), '-F', 'n']
    execFile('lsof', options, (_error, output) => resolve(/^n(\/.*)$/m.exec(output)?.[1]))
  })
}
