import { showStartupFailure } from './startup-failure.ts'

// Schemas would otherwise probe whether they may compile code; the page's policy forbids it and reports
// every probe as a violation. It has to stand before the first schema is made, so it stands here.
Object.assign(globalThis, { __zod_globalConfig: { jitless: true } })

import('./page.tsx').then(({ startPage }) => startPage()).catch(showStartupFailure)
