import { GroupNamingRequestSchema } from '../../../shared/tasks/group-names.ts'
import { nameTaskGroup } from '../../agent/group-names.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

/** Names for Task groups that nobody named. */
export const groupNamingRouter = {
  generate: rpcProcedureBuilder
    .input(GroupNamingRequestSchema)
    .handler(({ input, signal }) => nameTaskGroup(input, signal)),
}
