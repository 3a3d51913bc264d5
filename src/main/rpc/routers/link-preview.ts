import { z } from 'zod'
import { readLinkMetadata } from '../../files/link-metadata.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

const MAX_ADDRESS_LENGTH = 2048

/** What a link to a web page shows of it. */
export const linkPreviewRouter = {
  getLinkPreviewMetadata: rpcProcedureBuilder
    .input(z.object({ url: z.url({ protocol: /^https?$/ }).max(MAX_ADDRESS_LENGTH) }))
    .handler(({ input }) => readLinkMetadata(input.url)),
}
