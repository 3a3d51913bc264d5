import { platformObject } from './unavailable.ts'

/** There is no release of this host that it could install. */
export const autoUpdater = platformObject('autoUpdater', {})
