/*
 * Hands the function that sets the loading state down through React context; reading it without a
 * provider throws instead of doing nothing.
 */
import { createContext, useContext } from 'react'

type SetStartupLoading = (loading: boolean) => void

/** Switches the loading screen over the main window. */
export const AppStartupLoadingContext = createContext<SetStartupLoading | undefined>(undefined)

export function useAppStartupLoading(): SetStartupLoading {
  const setLoading = useContext(AppStartupLoadingContext)
  if (!setLoading) throw new Error('App startup loading context is missing.')
  return setLoading
}
