import { z } from 'zod'
import { readResourceContent, resolveResourceRead, searchResources } from '../../files/resources.ts'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'

const text = z.string().min(1)
const nonBlank = z.string().regex(/\S/)
const origin = z.object({ projectId: text, sourceTabId: text, workspacePath: text })
const windowProcedure = rpcProcedureBuilder.use(IPC_CONTEXT.mainWindowContext)

/** An agent's call as it stands: what it may not say is refused, not dropped. */
const readInput = z.object({
  input: z.strictObject({
    // These three cut and check the text that the page has by then.
    expectedVersion: z.string().optional(),
    maxChars: z.int().min(1).max(32_000).optional(),
    offset: z.int().min(0).optional(),
    resourceId: nonBlank,
  }),
  origin,
})

/** What agents find and read in the open project. */
export const resourceProcedures = {
  searchResources: windowProcedure
    .input(
      z.object({
        input: z.strictObject({
          groupId: nonBlank.optional(),
          limit: z.int().min(1).max(100).optional(),
          offset: z.int().min(0).optional(),
          query: z.string().optional(),
        }),
        origin,
      }),
    )
    .handler(({ input: { input, origin } }) => searchResources(origin, input)),

  resolveResourceRead: windowProcedure
    .input(readInput)
    .handler(({ input: { input, origin } }) => resolveResourceRead(origin, input.resourceId)),

  readResourceContent: windowProcedure
    .input(readInput)
    .handler(({ input: { input, origin } }) => readResourceContent(origin, input.resourceId)),
}
