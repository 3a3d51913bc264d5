import { stat } from 'node:fs/promises'
import path from 'node:path'
import { type AgentProgram, captureLoginShellEnvironment } from '../../base/login-shell.ts'

export interface InstalledAgent {
  /** The program's name alone when none was found; starting it then says so. */
  executable: string
  found: boolean
  environment: Record<string, string>
}

/** The agent's program and the environment that it runs in. `refresh` looks again, after an installation. */
export async function findAgent(program: AgentProgram, { refresh = false } = {}): Promise<InstalledAgent> {
  const { variables, executables } = await captureLoginShellEnvironment({ force: refresh })
  const candidate = executables[program][0]
  const environment = { ...variables }
  // Set for our own process where it runs as Node; an agent built on the same platform would obey it too.
  delete environment.ELECTRON_RUN_AS_NODE
  if (!candidate) return { executable: program, found: false, environment }
  // An agent installed as a script looks for its interpreter, which its installer puts beside it.
  const folder = path.dirname(candidate)
  const folders = (environment.PATH ?? '').split(path.delimiter).filter(Boolean)
  if (process.platform !== 'win32' && path.isAbsolute(folder) && !folders.includes(folder)) {
    environment.PATH = [...folders, folder].join(path.delimiter)
  }
  // Links stay as they are: version managers link all programs to one, which goes by the name that it is called by. And
  // an agent that updates itself is the same one afterwards, though its link leads elsewhere.
  const found = await stat(candidate).then(
    entry => entry.isFile(),
    () => false,
  )
  return { executable: candidate, found, environment }
}
