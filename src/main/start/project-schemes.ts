import { protocol, session } from 'electron'
import { isExternalLink } from '../../shared/external-link.ts'
import { serveAsset, servePreview } from '../files/preview-scheme.ts'

/** On the default session only: a web page in a browser Task must not reach the project's files. */
export function installProjectSchemes(): void {
  protocol.handle('corvana-file', servePreview)
  protocol.handle('corvana-asset', serveAsset)
  // Unless told otherwise, the platform lets a frame in an HTML file start any program that has an address of its own.
  session.defaultSession.setPermissionRequestHandler((_page, permission, answer, details) => {
    const address = 'externalURL' in details ? details.externalURL : undefined
    answer(permission !== 'openExternal' || isExternalLink(address ?? ''))
  })
}
