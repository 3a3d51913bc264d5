import { stat } from 'node:fs/promises'
import path from 'node:path'
import { setImmediate as otherWork } from 'node:timers/promises'
import { z } from 'zod'
import { ConversationSummarySchema, type SavedConversation } from '../../shared/conversation.ts'
import { readFileText } from '../base/read-file.ts'
import { listConversationFiles } from './conversation-files.ts'

interface Known {
  version: string
  /** Missing where the file holds no conversation of its name. */
  summary?: SavedConversation
  /** Written by an older version, which allowed any id. */
  isLegacy?: boolean
}

const LegacySummarySchema = ConversationSummarySchema.extend({ id: z.string().min(1) })

/**
 * What lists show of the stored conversations. Their messages may take a hundred megabytes, so a file is read only when
 * it has changed since.
 */
export class ConversationSummaries {
  /** By folder, so that a project which is listed anew forgets its deleted files. */
  readonly #known = new Map<string, ReadonlyMap<string, Known>>()

  async list(workspacePath: string): Promise<{ legacyFiles: string[]; summaries: SavedConversation[] }> {
    const before = this.#known.get(workspacePath)
    const now = new Map<string, Known>()
    for (const file of await listConversationFiles(workspacePath)) {
      const known = await read(file, before?.get(file))
      if (known) now.set(file, known)
    }
    this.#known.set(workspacePath, now)
    return {
      legacyFiles: [...now].flatMap(([file, { isLegacy }]) => (isLegacy ? file : [])),
      summaries: [...now.values()].flatMap(({ summary }) => summary ?? []),
    }
  }
}

async function read(file: string, known: Known | undefined): Promise<Known | undefined> {
  try {
    const { ino, mtimeMs, size } = await stat(file)
    const version = `${ino}:${mtimeMs}:${size}`
    if (known?.version === version) return known
    const text = await readFileText(file)
    // Each file blocks the process for as long as it is parsed; windows and agents get their turn between two.
    await otherWork()
    const stored: unknown = JSON.parse(text)
    const { data: summary } = ConversationSummarySchema.safeParse(stored)
    if (summary) return summary.id === path.basename(file, '.json') ? { summary, version } : { version }
    return { isLegacy: LegacySummarySchema.safeParse(stored).success, version }
  } catch {
    // Gone by now, or damaged: it has nothing to show.
    return undefined
  }
}
