/*
 * Saves the window material that a page has chosen, applies it to the main window and answers with
 * the material that the update returned.
 */
import { IPC_CONTEXT, rpcProcedureBuilder } from '../../windows/ipc-context.ts'
import {
  applyWindowVibrancy,
  updateVibrancySetting,
  vibrancyMaterialSchema,
} from '../../windows/vibrancy-setting.ts'

export const backgroundEffectsRouter = {
  setVibrancyMaterial: rpcProcedureBuilder
    .use(IPC_CONTEXT.mainWindowContext)
    .input(vibrancyMaterialSchema)
    .handler(async ({ context, input }) => {
      const material = await updateVibrancySetting(input)
      // Gets only the window and not the material, so the update must have finished first.
      applyWindowVibrancy(context.window)
      return material
    }),
}
