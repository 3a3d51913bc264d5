/*
 * Changes the main window's vibrancy material and answers with what the setting's update returned.
 */
import { IPC_CONTEXT, rpcProcedureBuilder } from '../rpc.ts'
import { applyWindowVibrancy, updateVibrancySetting, vibrancyMaterialSchema } from '../vibrancy-setting.ts'

export const backgroundEffectsRouter = {
  setVibrancyMaterial: rpcProcedureBuilder
    .use(IPC_CONTEXT.mainWindowContext)
    .input(vibrancyMaterialSchema)
    .handler(async ({ context, input }) => {
      const material = await updateVibrancySetting(input)
      // This is given the window but no material, so the setting has to be updated first.
      applyWindowVibrancy(context.window)
      return material
    }),
}
