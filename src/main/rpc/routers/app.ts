import { app } from 'electron'
import { takeHang } from '../../windows/hang-watch.ts'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

export const appRouter = {
  appVersion: rpcProcedureBuilder.handler(() => app.getVersion()),
  /** Whether the page before this one was ended because it hung: true for the first who asks. */
  takeHang: rpcProcedureBuilder.handler(takeHang),
  currentPlatform: rpcProcedureBuilder.handler(() => process.platform as 'darwin' | 'win32' | 'linux'),
}
