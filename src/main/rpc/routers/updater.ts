/*
 * Passes the page's update commands to whatever `updaterInstance()` gives at the time of the call,
 * so loading this module needs no updater; a check is accepted from here with the trigger `manual`
 * alone.
 */
import { z } from 'zod'
import { updaterInstance } from '../../updates/updater.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

export const updaterRouter = {
  status: rpcProcedureBuilder.handler(() => updaterInstance().getStatus()),
  checkForUpdate: rpcProcedureBuilder
    .input(z.object({ trigger: z.literal('manual') }))
    .handler(({ input }) => updaterInstance().checkForUpdate(input.trigger)),
  download: rpcProcedureBuilder.handler(() => updaterInstance().downloadUpdate()),
  quitAndInstall: rpcProcedureBuilder.handler(() => updaterInstance().installUpdate()),
  moveToApplications: rpcProcedureBuilder
    .input(z.strictObject({}))
    .handler(() => updaterInstance().moveToApplications()),
}
