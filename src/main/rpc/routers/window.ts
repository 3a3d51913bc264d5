import { z } from 'zod'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'
import { askToGiveUp, pageHasSaved } from '../../windows/leave-question.ts'
import { typingPause } from '../../windows/typing-pause.ts'

const windowProcedure = rpcProcedureBuilder.use(IPC_CONTEXT.mainWindowContext)

export const windowRouter = {
  minimizeWindow: windowProcedure.handler(({ context }) => context.window.minimize()),
  maximizeWindow: windowProcedure.handler(({ context: { window } }) => {
    if (window.isMaximized()) window.unmaximize()
    else window.maximize()
  }),
  closeWindow: windowProcedure.handler(({ context }) => context.window.close()),
  /** The page refused to go, and has saved since what it can. */
  hasSaved: windowProcedure
    .input(z.object({ canGo: z.boolean() }))
    .handler(({ input }) => pageHasSaved(input.canGo)),
  /** Something of the open project can't be saved. True when the user leaves it nevertheless. */
  leavesUnsaved: windowProcedure.handler(({ context }) => askToGiveUp(context.window)),
  /** Answers when the user has paused. */
  typingPause: rpcProcedureBuilder.handler(typingPause),
  /** Left to itself the browser keeps what a page has stored in memory for seconds, and after many writes for minutes. */
  flushStorage: windowProcedure.handler(({ context }) =>
    context.window.webContents.session.flushStorageData(),
  ),
}
