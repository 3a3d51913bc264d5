import { session } from 'electron'
import { isExternalLink } from '../../shared/external-link.ts'

/** What the application's own pages use. */
const OWN = new Set<string>(['clipboard-read', 'clipboard-sanitized-write', 'fullscreen', 'local-fonts'])
/** A previewed film may fill the screen; nothing else that somebody's page asks for is granted. */
const FRAMES = new Set<string>(['fullscreen'])

/** The platform grants everything that isn't refused: microphone, camera, places, devices. */
export function guardPagePermissions(): void {
  const pages = session.defaultSession
  const isGranted = (permission: string, { isMainFrame }: { isMainFrame?: boolean }) =>
    (isMainFrame === false ? FRAMES : OWN).has(permission)
  pages.setPermissionCheckHandler((_page, permission, _origin, details) => isGranted(permission, details))
  pages.setPermissionRequestHandler((_page, permission, answer, details) => {
    // A frame could start any program that has an address of its own.
    const isLink = permission === 'openExternal' && 'externalURL' in details
    answer(isLink ? isExternalLink(details.externalURL ?? '') : isGranted(permission, details))
  })
  pages.setDevicePermissionHandler(() => false)
}
