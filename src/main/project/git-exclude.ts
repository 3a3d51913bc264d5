import { appendFile, mkdir, realpath, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { isNotFound } from '../base/file-errors.ts'
import { readFileText } from '../base/read-file.ts'
import { PROJECT_DATA_DIRECTORY, resolveContainedPath } from '../base/workspace-paths.ts'

/** Keeps the user's conversations and drafts out of commits, without touching a file that the repository shares. */
export async function excludeDataDirectoryFromGit(workspacePath: string): Promise<void> {
  const realWorkspace = await realpath(workspacePath)
  const repository = await findRepository(realWorkspace)
  if (!repository) return excludeFromLaterRepository(realWorkspace)
  const entry = excludePattern(path.relative(repository.workingTree, realWorkspace))
  const excludeFile = path.join(repository.gitDirectory, 'info', 'exclude')
  try {
    // Where the repository comes from a stranger, a link in it could lead to the user's shell profile.
    await resolveContainedPath(repository.gitDirectory, excludeFile, { allowMissing: true })
    const text = await readFileText(excludeFile).catch(error => {
      if (isNotFound(error)) return ''
      throw error
    })
    if (text.split('\n').some(line => line.trimEnd() === entry)) return
    await mkdir(path.dirname(excludeFile), { recursive: true })
    await appendFile(excludeFile, `${text === '' || text.endsWith('\n') ? '' : '\n'}${entry}\n`)
  } catch (error) {
    console.warn(`[corvana] Could not add ${entry} to ${excludeFile}: ${error}`)
  }
}

/** Whoever begins one here adds all that he finds, and each checkout would then put older Tasks in the place of his own. */
async function excludeFromLaterRepository(workspace: string): Promise<void> {
  await writeFile(path.join(workspace, PROJECT_DATA_DIRECTORY, '.gitignore'), '*\n', { flag: 'wx' }).catch(
    () => {
      // It is there already, or the folder takes no files, which the next save tells.
    },
  )
}

/** Unescaped, a folder named "app[1]" would be read as a pattern that matches "app1" and not itself. */
function excludePattern(relativeWorkspace: string): string {
  const folders = relativeWorkspace.split(path.sep).filter(Boolean)
  const escaped = folders.map(folder => folder.replace(/[\\*?[]/g, '\\$&').replace(/[\r\n]/g, '?'))
  return `/${[...escaped, PROJECT_DATA_DIRECTORY].join('/')}/`
}

async function findRepository(
  folder: string,
): Promise<{ workingTree: string; gitDirectory: string } | undefined> {
  for (let current = folder; ; current = path.dirname(current)) {
    const gitDirectory = await gitDirectoryAt(current)
    if (gitDirectory) return { workingTree: current, gitDirectory }
    if (path.dirname(current) === current) return undefined
  }
}

async function gitDirectoryAt(folder: string): Promise<string | undefined> {
  const dotGit = path.join(folder, '.git')
  if (await isDirectory(dotGit)) return dotGit
  const pointer = /^gitdir: (.+)$/m.exec(await readPointer(dotGit))?.[1]
  const target = pointer && followPointer(folder, pointer)
  if (!target || !(await isDirectory(target))) return undefined
  return (
    (await mainRepositoryOf(target, dotGit)) ?? ((await isSubmodule(target, folder)) ? target : undefined)
  )
}

/*
 * A stranger's folder may point anywhere. Only a repository that points back has a place for the entry: nothing is written
 * into a folder that knows nothing of this one.
 */

/** Linked worktrees share one exclude file, in the main repository, which lists them. */
async function mainRepositoryOf(gitDirectory: string, dotGit: string): Promise<string | undefined> {
  const common = followPointer(gitDirectory, await readPointer(path.join(gitDirectory, 'commondir')))
  const back = followPointer(gitDirectory, await readPointer(path.join(gitDirectory, 'gitdir')))
  if (!common || !back || !(await isSame(back, dotGit))) return undefined
  return (await isSame(path.dirname(gitDirectory), path.join(common, 'worktrees'))) ? common : undefined
}

async function isSubmodule(gitDirectory: string, folder: string): Promise<boolean> {
  const config = await readPointer(path.join(gitDirectory, 'config'))
  // Blanks alone, no line ends: a file full of those would be read anew from each of them.
  const [, written = ''] = /^[ \t]*worktree[ \t]*=[ \t]*"?([^"\r\n]+)/m.exec(config) ?? []
  const back = followPointer(gitDirectory, written)
  return back !== undefined && (await isSame(back, folder))
}

async function isSame(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([one, other].map(name => realpath(name).catch(() => undefined)))
  return a !== undefined && a === b
}

/** Not to another machine, which a stranger's repository may name: Windows would sign in to it. */
function followPointer(folder: string, pointer: string): string | undefined {
  const target = pointer.trim()
  const isElsewhere = /^[\\/]{2}/.test(target) && !/^[\\/]{2}/.test(folder)
  return target && !isElsewhere ? path.resolve(folder, target) : undefined
}

async function isDirectory(target: string): Promise<boolean> {
  return stat(target).then(
    entry => entry.isDirectory(),
    () => false,
  )
}

/** A pointer that is missing or cannot be read names no repository. */
function readPointer(filePath: string): Promise<string> {
  return readFileText(filePath).catch(() => '')
}
