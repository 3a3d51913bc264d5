import type { AgentDriverId } from '../../../shared/agent-drivers.ts'
import type { SlashCommand } from '../../../shared/agent-tools/agent-run.ts'
import { ipc } from '../../base/ipc.ts'
import type { ChatClient } from './chat-client.ts'

/** The commands that an agent offers beside plain words. */

export interface SkillList {
  commands: readonly SlashCommand[]
  errorText: string | null
}

/** A menu may be opened again and again while an agent is asked, or has just answered. */
const FRESH_MS = 5000

/** Asks each agent for its skills at most once in a while, for every chat of the window. */
export class SkillLists {
  readonly #agent: Pick<ChatClient['agent'], 'listCommands'>
  readonly #known = new Map<string, { list: Promise<SkillList>; answeredAt: number }>()

  constructor(agent: Pick<ChatClient['agent'], 'listCommands'>) {
    this.#agent = agent
  }

  load(driverId: AgentDriverId, workspacePath = ''): Promise<SkillList> {
    const key = `${driverId}:${workspacePath}`
    const known = this.#known.get(key)
    if (known && Date.now() - known.answeredAt < FRESH_MS) return known.list
    const entry = { answeredAt: Number.POSITIVE_INFINITY, list: this.#request(driverId, workspacePath) }
    this.#known.set(key, entry)
    void entry.list.then(() => {
      entry.answeredAt = Date.now()
    })
    return entry.list
  }

  /** Never rejects: what went wrong shows in the menu. */
  async #request(driverId: AgentDriverId, workspacePath: string): Promise<SkillList> {
    try {
      const request = { driverId, refresh: false, ...(workspacePath && { workspacePath }) }
      const { commands, errorText = null } = await this.#agent.listCommands(request)
      // Signing in is the application's own command.
      return { commands: commands.filter(({ name }) => name.toLowerCase() !== 'login'), errorText }
    } catch (error) {
      console.warn('The skills of an agent could not be listed.', error)
      return { commands: [], errorText: 'Skills are unavailable right now.' }
    }
  }
}

export const skillLists = new SkillLists(ipc.client.agent)

const SOURCE_LABELS: Record<SlashCommand['source'], string> = {
  admin: 'Admin',
  builtin: 'Built-in',
  project: 'Project',
  unknown: '',
  user: 'User',
}

export function skillDetail({ argumentHint, description, source }: SlashCommand): string {
  return [argumentHint, description, SOURCE_LABELS[source]].filter(Boolean).join(' · ')
}

export function skillLabel(name: string): string {
  const [first = ''] = name
  return first.toUpperCase() + name.slice(first.length)
}

export interface SkillInvocation {
  /** The names of the skills that were picked, in their order. */
  selected: readonly string[]
  /** What the agent expects before a skill's name; absent where it has no skills. */
  prefix: string | undefined
  skills: readonly Pick<SlashCommand, 'name'>[]
}

/** The text as the agent understands it: the picked skills in front, each by its name. */
export function composeSkillInvocation(text: string, { prefix, selected, skills }: SkillInvocation): string {
  if (prefix === undefined) return text
  const typed = /^\/([^\s/]+)(?=\s|$)/.exec(text)?.[1]
  const isCommand = typed !== undefined && skills.some(({ name }) => name === typed)
  const words = isCommand ? prefix + text.slice(1) : text
  if (selected.length === 0) return words
  return `${selected.map(name => prefix + name).join(' ')} ${words.trimStart()}`.trimEnd()
}
