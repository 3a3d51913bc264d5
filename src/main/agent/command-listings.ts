import {
  type CommandListing,
  MAX_SLASH_COMMANDS,
  type SlashCommand,
  SlashCommandSchema,
} from '../../shared/agent-tools/agent-run.ts'
import type { AgentDriver } from './drivers/driver.ts'

interface Entry {
  listing: Promise<CommandListing>
  listingIsRefresh: boolean
  /** A refresh that waits for the listing before it. */
  refreshListing?: Promise<CommandListing>
}

/** Several chats ask for the same commands at once; the agent is asked once. */
export class CommandListings {
  readonly #entries = new Map<string, Entry>()

  list(driver: AgentDriver, workspacePath: string | undefined, refresh: boolean): Promise<CommandListing> {
    const key = `${driver.id}\0${workspacePath ?? ''}`
    const entry = this.#entries.get(key)
    if (!entry) return this.#start(key, driver, workspacePath, refresh)
    if (!refresh) return entry.refreshListing ?? entry.listing
    if (entry.listingIsRefresh) return entry.listing
    entry.refreshListing ??= entry.listing.then(() => this.#start(key, driver, workspacePath, true))
    return entry.refreshListing
  }

  #start(
    key: string,
    driver: AgentDriver,
    workspacePath: string | undefined,
    refresh: boolean,
  ): Promise<CommandListing> {
    const entry: Entry = { listing: listCommands(driver, workspacePath, refresh), listingIsRefresh: refresh }
    this.#entries.set(key, entry)
    void entry.listing.then(() => {
      if (this.#entries.get(key) === entry && !entry.refreshListing) this.#entries.delete(key)
    })
    return entry.listing
  }
}

/** Never rejects: the menu shows what went wrong where the commands would stand. */
async function listCommands(
  driver: AgentDriver,
  workspacePath: string | undefined,
  refresh: boolean,
): Promise<CommandListing> {
  try {
    const commands = await driver.listCommands({ refresh, workspacePath })
    return { commands: commands.flatMap(usableCommand).slice(0, MAX_SLASH_COMMANDS) }
  } catch (error) {
    console.warn(`Commands of ${driver.id} could not be listed:`, error)
    return { commands: [], errorText: 'Skills could not be loaded. Please try again.' }
  }
}

/** One command with an odd name must not cost the user all the others. */
function usableCommand(command: SlashCommand): SlashCommand[] {
  const parsed = SlashCommandSchema.safeParse(command)
  return parsed.success ? [parsed.data] : []
}
