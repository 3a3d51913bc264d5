/*
 * Hands the page's calls about Office editors to `officeHost`, which finds the editor by its Task:
 * a project id and a tab id. Input arrives flat, so handlers take the extra fields out and pass
 * the rest on as the bare Task. `open` alone needs the window, and without a file path it opens
 * the Task's session instead.
 */
import { z } from 'zod'
import { officeHost } from '../../office/office.ts'
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'

const task = z.object({ projectId: z.string().min(1).max(256), tabId: z.string().min(1).max(4352) })
const filePath = z.string().min(1).max(4096)
/**
 * Positions may be negative, sizes may not. Both must be whole: the page has to round 10.5 itself,
 * or the call is refused.
 */
const place = z.int().min(-100_000).max(100_000)
const size = z.int().min(0).max(100_000)
const layout = task.extend({
  bounds: z.object({ height: size, width: size, x: place, y: place }),
  visible: z.boolean(),
})
const procedure = rpcProcedureBuilder

/** The editors of Office documents, as the Tasks that show them steer them. */
export const officeRouter = {
  open: procedure
    .use(IPC_CONTEXT.mainWindowContext)
    .input(task.extend({ filePath: filePath.optional() }))
    .handler(({ context: { window }, input: { filePath, ...task } }) =>
      filePath === undefined ? officeHost.openSession(task, window) : officeHost.open(task, filePath, window),
    ),
  state: procedure.input(task).handler(({ input }) => officeHost.state(input)),
  rebindPreview: procedure
    .input(task.extend({ filePath }))
    .handler(({ input: { filePath, ...task } }) => officeHost.rebindPreview(task, filePath)),
  layout: procedure
    .input(layout)
    .handler(({ input: { bounds, visible, ...task } }) => officeHost.layout(task, { bounds, visible })),
  hide: procedure.input(task).handler(({ input }) => officeHost.hide(input)),
  save: procedure.input(task).handler(({ input }) => officeHost.save(input)),
  close: procedure.input(task).handler(({ input }) => officeHost.close(input)),
}
