/*
 * Lets pages list the browser history, remove one address from it or clear it, and clear the
 * browsing data through a call of its own. Requests are bounded by the limits of the history
 * itself, and a search text is trimmed before its length is checked.
 */
import { z } from 'zod'
import type { BrowserHistoryEntry } from '../../../shared/browser-records.ts'
import { HISTORY_ENTRY_LIMIT, HISTORY_URL_MAX_LENGTH } from '../../browser/browser-history.ts'
import { browserHistory, clearBrowsingData } from '../../browser/visited-pages.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

/** Where the user has been in browser Tasks, and what their sites have stored. */
export const browserRouter = {
  listHistory: rpcProcedureBuilder
    .input(
      z.object({
        limit: z.number().int().min(1).max(HISTORY_ENTRY_LIMIT).optional(),
        query: z.string().trim().max(200).optional(),
      }),
    )
    .handler(({ input }): Promise<BrowserHistoryEntry[]> => browserHistory().list(input)),

  removeHistoryEntry: rpcProcedureBuilder
    .input(z.object({ url: z.string().min(1).max(HISTORY_URL_MAX_LENGTH) }))
    .handler(async ({ input }): Promise<{ removed: true }> => {
      // Awaited so that `removed: true` is sent only after the removal went through; a failure
      // rejects the call instead.
      await browserHistory().removeEntry(input.url)
      return { removed: true }
    }),

  clearHistory: rpcProcedureBuilder.handler(async (): Promise<{ cleared: true }> => {
    await browserHistory().clear()
    return { cleared: true }
  }),

  clearBrowsingData: rpcProcedureBuilder.handler(async (): Promise<{ cleared: true }> => {
    await clearBrowsingData()
    return { cleared: true }
  }),
}
