import { nativeTheme } from 'electron'
import { z } from 'zod'
import { rpcProcedureBuilder } from '../../windows/ipc-context.ts'

export const themeRouter = {
  getCurrentThemeMode: rpcProcedureBuilder.handler(() => nativeTheme.themeSource),
  setThemeMode: rpcProcedureBuilder.input(z.enum(['light', 'dark', 'system'])).handler(({ input }) => {
    nativeTheme.themeSource = input
    return nativeTheme.themeSource
  }),
  /** Leaves the system's scheme for the opposite of what is shown; answers whether dark colours are shown now. */
  toggleThemeMode: rpcProcedureBuilder.handler(() => {
    nativeTheme.themeSource = nativeTheme.shouldUseDarkColors ? 'light' : 'dark'
    return nativeTheme.shouldUseDarkColors
  }),
}
