import { RouterProvider } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { Toaster } from '../controls/toast.tsx'
import { appRouter } from './app-router.tsx'
import { BrandLoadingScreen } from './BrandLoadingScreen.tsx'
import { applyStoredLanguage } from './page-preferences.ts'
import { AppStartupLoadingContext } from './startup-loading.ts'

/** The main window: its routes, under a loading screen until the first page is ready to be seen. */
export function MainWindowApp() {
  const [startupLoading, setStartupLoading] = useState(true)
  useEffect(applyStoredLanguage, [])
  return (
    <AppStartupLoadingContext value={setStartupLoading}>
      <RouterProvider router={appRouter} />
      <Toaster />
      {startupLoading && <BrandLoadingScreen label="Restoring your workspace" />}
    </AppStartupLoadingContext>
  )
}
