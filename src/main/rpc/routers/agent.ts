/*
 * Hands the calls of pages to the one shared agent runtime, each after its input has passed a
 * schema. The handlers keep no state and return what the runtime returns, so behaviour is changed
 * there and not here. `stream` and `generateConversationTitle` also pass on the signal of the
 * call, which lets the runtime notice that the caller has given up. The three attachment
 * procedures meet in `storeAttachments` and differ in the kind they name and the field they read:
 * `images` for images, `files` for the other two. Checks and logins of a driver go through
 * `runtime.readiness()`, which is asked for anew on each call.
 */
import {
  AgentRunRequestSchema,
  ClearCredentialRequestSchema,
  DriverRequestSchema,
  DriverStatusQuerySchema,
  FileUploadsSchema,
  ImageUploadsSchema,
  ListCommandsRequestSchema,
  ModelQuerySchema,
  PdfUploadsSchema,
  PrewarmRequestSchema,
  ReleaseSessionsRequestSchema,
  SetCredentialRequestSchema,
  SteerRequestSchema,
  TitleRequestSchema,
  ToolCallAnswerSchema,
  UserInputResponseSchema,
} from '../../../shared/agent-tools/agent-run.ts'
import { agentRuntime as runtime } from '../../agent/runtime.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

/**
 * The procedures below add an input schema and a handler to this builder, but no window context,
 * so a handler can't tell from its arguments which window called. Input that a schema refuses
 * never reaches the runtime. Credentials and attachments are taken apart here and passed as
 * separate arguments, so a new field in one of those schemas has no effect until its handler
 * passes it on.
 */
const procedure = rpcProcedureBuilder

/** What pages may ask of the agents. `stream` is the one procedure that answers with a sequence of events. */
export const agentRouter = {
  stream: procedure
    .input(AgentRunRequestSchema)
    .handler(({ input, signal }) => runtime.stream(input, signal)),
  steer: procedure.input(SteerRequestSchema).handler(({ input }) => runtime.steer(input)),
  respondToToolCall: procedure
    .input(ToolCallAnswerSchema)
    .handler(({ input }) => runtime.respondToToolCall(input)),
  respondToUserInput: procedure
    .input(UserInputResponseSchema)
    .handler(({ input }) => runtime.respondToUserInput(input)),
  prewarm: procedure.input(PrewarmRequestSchema).handler(({ input }) => runtime.prewarm(input)),
  releaseSessions: procedure
    .input(ReleaseSessionsRequestSchema)
    .handler(({ input }) => runtime.releaseSessions(input)),
  listCommands: procedure
    .input(ListCommandsRequestSchema)
    .handler(({ input }) => runtime.listCommands(input)),
  listModels: procedure.input(ModelQuerySchema).handler(({ input }) => runtime.listModels(input)),
  getDriverStatuses: procedure
    .input(DriverStatusQuerySchema)
    .handler(({ input }) => runtime.driverStatuses(input)),
  generateConversationTitle: procedure
    .input(TitleRequestSchema)
    .handler(({ input, signal }) => runtime.generateConversationTitle(input, signal)),
  materializeImageAttachments: procedure
    .input(ImageUploadsSchema)
    .handler(({ input }) => runtime.storeAttachments('image', input.images, input.workspacePath)),
  materializePdfAttachments: procedure
    .input(PdfUploadsSchema)
    .handler(({ input }) => runtime.storeAttachments('pdf', input.files, input.workspacePath)),
  materializeFileAttachments: procedure
    .input(FileUploadsSchema)
    .handler(({ input }) => runtime.storeAttachments('file', input.files, input.workspacePath)),
  setDriverCredential: procedure
    .input(SetCredentialRequestSchema)
    .handler(({ input }) => runtime.setCredential(input.driverId, input.credential)),
  clearDriverCredential: procedure
    .input(ClearCredentialRequestSchema)
    .handler(({ input }) => runtime.clearCredential(input.driverId)),
  checkRuntime: procedure
    .input(DriverRequestSchema)
    .handler(({ input }) => runtime.readiness().check(input.driverId)),
  loginRuntime: procedure
    .input(DriverRequestSchema)
    .handler(({ input }) => runtime.readiness().login(input.driverId)),
  cancelRuntimeLogin: procedure
    .input(DriverRequestSchema)
    .handler(({ input }) => runtime.readiness().cancelLogin(input.driverId)),
}
