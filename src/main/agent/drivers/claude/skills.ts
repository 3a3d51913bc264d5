import { open, readdir } from 'node:fs/promises'
import path from 'node:path'
import { homeOf } from '../../../base/login-shell.ts'

const HEAD_LENGTH = 4096

/** Where Claude Code keeps the user's settings and skills. */
export function configDirectoryOf(environment: Record<string, string>): string {
  return environment.CLAUDE_CONFIG_DIR || path.join(homeOf(environment), '.claude')
}

/** Claude finds skills only together with the user's settings, which a run without skills leaves alone. */
export function skillSettingSources(skills: readonly string[]): 'user'[] {
  return skills.length > 0 ? ['user'] : []
}

/** The user's own skills, by the name that each gives itself. */
export async function findUserSkills(configDirectory: string): Promise<string[]> {
  const folder = path.join(configDirectory, 'skills')
  const entries = await readdir(folder).catch(() => [])
  const names = await Promise.all(entries.map(entry => skillName(path.join(folder, entry, 'SKILL.md'))))
  return names.filter(name => name !== undefined).sort()
}

async function skillName(file: string): Promise<string | undefined> {
  try {
    const handle = await open(file)
    try {
      const { buffer, bytesRead } = await handle.read(Buffer.alloc(HEAD_LENGTH), 0, HEAD_LENGTH, 0)
      return parseSkillName(buffer.toString('utf8', 0, bytesRead))
    } finally {
      await handle.close()
    }
  } catch {
    // No skill, or one that can't be read: Claude couldn't use it either.
    return undefined
  }
}

export function parseSkillName(head: string): string | undefined {
  const end = head.indexOf('\n---', 3)
  if (!head.startsWith('---') || end === -1) return undefined
  const line = /^name:(.*)$/m.exec(head.slice(3, end))?.[1]?.trim()
  return line?.replace(/^(["'])(.*)\1$/, '$2') || undefined
}
