import { showStartupFailure } from './startup-failure.ts'
import { showStartupScreen } from './startup-screen.ts'

// Schemas would otherwise probe whether they may compile code; the page's policy forbids it and reports
// every probe as a violation. It has to stand before the first schema is made, so it stands here.
Object.assign(globalThis, { __zod_globalConfig: { jitless: true } })

// Overlay windows stay empty until their own page shows.
if (!new URLSearchParams(window.location.search).has('corvanaView')) {
  showStartupScreen()
  // `page.tsx` imports both once it has loaded itself. Begun here, they load beside it, and the connection to the main
  // process is there first. An import that fails here fails there again, which is where it is reported.
  for (const part of [import('../base/ipc.ts'), import('./MainWindowApp.tsx')]) part.catch(() => undefined)
}

import('./page.tsx').then(({ startPage }) => startPage()).catch(showStartupFailure)
