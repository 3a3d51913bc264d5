import { spawn } from 'node:child_process'
import { constants } from 'node:fs'
import { access, stat } from 'node:fs/promises'
import { homedir, userInfo } from 'node:os'
import path from 'node:path'

const CAPTURE_LIMIT_MS = 10_000
const MARK = '_CORVANA_ENVIRONMENT_'

/** Describes the probing shell itself and would mislead the programs that get it. */
const SHELL_STATE = ['PWD', 'OLDPWD', 'SHLVL', '_', 'TERM', 'DISABLE_AUTO_UPDATE', 'ZSH_TMUX_AUTOSTART']

/** Folders where installers put programs without always adding them to PATH. */
const USUAL_FOLDERS = [
  '~/.local/bin',
  '~/.npm-global/bin',
  '~/.bun/bin',
  '~/.volta/bin',
  '/opt/homebrew/bin',
  '/usr/local/bin',
]
const USUAL_WINDOWS_FOLDERS = ['~/.local/bin', '~/.bun/bin', '~/AppData/Roaming/npm', '~/AppData/Local/pnpm']

interface ProgramPlace {
  /** Variables that name it. One that is set is the only candidate, so that tests meet no real agent. */
  variables: readonly string[]
  /** On Windows package managers put batch files before a program, which start it less well than it starts by itself. */
  windowsNames: readonly string[]
}

/** How the program of each agent is found. */
const AGENT_PROGRAMS = {
  codex: { variables: ['CODEX_BIN', 'CODEX_CLI_PATH'], windowsNames: ['codex.exe', 'codex.cmd'] },
  claude: {
    variables: ['CLAUDE_BIN'],
    windowsNames: ['claude.exe', 'node_modules/@anthropic-ai/claude-code/bin/claude.exe', 'claude.cmd'],
  },
} satisfies Record<string, ProgramPlace>
export type AgentProgram = keyof typeof AGENT_PROGRAMS

export interface LoginShellEnvironment {
  /** The environment that the user's own terminal would give a program. */
  variables: Record<string, string>
  /** Where each agent's program was found, best first. */
  executables: Record<AgentProgram, string[]>
}

let captured: Promise<LoginShellEnvironment> | undefined

/**
 * An application started from the desktop has none of what the user's shell profile sets, PATH above all, so agents
 * would not be found. The shell is asked once; `force` asks again, after the user installed something.
 */
export function captureLoginShellEnvironment({ force = false } = {}): Promise<LoginShellEnvironment> {
  if (force || !captured) captured = capture()
  return captured
}

async function capture(): Promise<LoginShellEnvironment> {
  const own = Object.fromEntries(
    Object.entries(process.env).filter((entry): entry is [string, string] => entry[1] !== undefined),
  )
  const shell = process.platform === 'win32' ? undefined : await readShellVariables(defaultUserShell())
  const variables = { ...own, ...shell }
  if (shell?.PATH && own.PATH) variables.PATH = mergePaths(shell.PATH, own.PATH)
  const programs = Object.keys(AGENT_PROGRAMS) as AgentProgram[]
  const found = await Promise.all(
    programs.map(async program => [program, await findAgentProgram(program, variables)] as const),
  )
  return { variables, executables: Object.fromEntries(found) as Record<AgentProgram, string[]> }
}

function mergePaths(...paths: string[]): string {
  return [...new Set(paths.flatMap(value => value.split(path.delimiter)).filter(Boolean))].join(
    path.delimiter,
  )
}

/** The variables after the user's profile ran; none when the shell fails, hangs or is no POSIX shell. */
export async function readShellVariables(
  shell: string,
  limitMs = CAPTURE_LIMIT_MS,
): Promise<Record<string, string>> {
  const output = await new Promise<string>(resolve => {
    let text = ''
    // A session of its own: an interactive shell without a terminal would otherwise be stopped for reading from it.
    // Words that all shells understand, also fish and nu.
    const child = spawn(shell, ['-il', '-c', `printf %s ${MARK}; /usr/bin/env; printf %s ${MARK}; exit`], {
      detached: true,
      stdio: ['ignore', 'pipe', 'ignore'],
      env: { ...process.env, DISABLE_AUTO_UPDATE: 'true', ZSH_TMUX_AUTOSTART: 'false' },
    })
    const kill = () => {
      try {
        // The whole group: a profile may be waiting for a program that it started.
        if (child.pid) process.kill(-child.pid, 'SIGKILL')
      } catch {
        // It ended by itself in this moment.
      }
    }
    const finish = () => {
      clearTimeout(timer)
      process.off('exit', kill)
      child.stdout.off('data', read).resume()
      resolve(text)
    }
    const read = (chunk: string) => {
      text += chunk
      // Not at the pipe's end: what a profile leaves running in the background would keep it open.
      if (text.split(MARK).length > 2) finish()
    }
    const timer = setTimeout(() => {
      kill()
      finish()
    }, limitMs)
    process.once('exit', kill)
    child.stdout.setEncoding('utf8').on('data', read)
    child.on('error', finish)
    child.on('close', finish)
  })
  return parseVariables(output.split(MARK)[1] ?? '')
}

function parseVariables(text: string): Record<string, string> {
  const variables = new Map<string, string>()
  let name: string | undefined
  for (const line of text.split('\n')) {
    const pair = /^([^=\s]+)=(.*)$/.exec(line)
    if (pair) {
      // Exported shell functions have names that no program looks for; their lines go with them.
      name = /^[A-Za-z_]\w*$/.test(pair[1] as string) ? pair[1] : undefined
      if (name) variables.set(name, pair[2] as string)
    } else if (name && line) {
      variables.set(name, `${variables.get(name)}\n${line}`)
    }
  }
  return Object.fromEntries([...variables].filter(([key]) => !SHELL_STATE.includes(key)))
}

async function findAgentProgram(program: AgentProgram, variables: Record<string, string>): Promise<string[]> {
  const { variables: naming, windowsNames } = AGENT_PROGRAMS[program]
  const named = naming.map(name => variables[name]?.trim()).find(Boolean)
  if (named) return [named]
  const isWindows = process.platform === 'win32'
  const home = homeOf(variables)
  const folders = mergePaths(
    variables.PATH ?? variables.Path ?? '',
    ...(isWindows ? USUAL_WINDOWS_FOLDERS : USUAL_FOLDERS).map(folder => folder.replace('~', () => home)),
  ).split(path.delimiter)
  const names = isWindows ? windowsNames : [program]
  // A relative folder, such as `node_modules/.bin`, means the project's as soon as an agent starts in a stranger's.
  const candidates = folders
    .filter(folder => path.isAbsolute(folder))
    .flatMap(folder => names.map(name => path.join(folder, name)))
  const usable = await Promise.all(candidates.map(isExecutable))
  return candidates.filter((_, index) => usable[index])
}

/** Where the agents keep what is the user's. On Windows only shells that come from elsewhere set `HOME`. */
export function homeOf(variables: Record<string, string>): string {
  return (process.platform === 'win32' ? variables.USERPROFILE : variables.HOME) || homedir()
}

async function isExecutable(file: string): Promise<boolean> {
  try {
    await access(file, constants.X_OK)
    return (await stat(file)).isFile()
  } catch {
    return false
  }
}

/** The shell that the user works with; terminals start it too. */
export function defaultUserShell(): string {
  if (process.platform === 'win32') return process.env.COMSPEC || 'powershell.exe'
  if (process.env.SHELL) return process.env.SHELL
  try {
    const { shell } = userInfo()
    if (shell) return shell
  } catch {
    // No account entry, as in some containers.
  }
  return '/bin/zsh'
}
