import { app } from 'electron'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

export const appRouter = {
  appVersion: rpcProcedureBuilder.handler(() => app.getVersion()),
  currentPlatform: rpcProcedureBuilder.handler(() => process.platform as 'darwin' | 'win32' | 'linux'),
}
