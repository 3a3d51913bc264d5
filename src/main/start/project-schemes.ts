import { protocol } from 'electron'
import { serveAsset, servePreview } from '../files/preview-scheme.ts'

/** On the default session only: a web page in a browser Task must not reach the project's files. */
export function installProjectSchemes(): void {
  protocol.handle('corvana-file', servePreview)
  protocol.handle('corvana-asset', serveAsset)
}
