import { protocol } from 'electron'

const PRIVILEGES = { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true, stream: true }

/**
 * The platform takes one declaration, before it is ready; a second one would replace the first. The handlers come
 * with the parts that serve the schemes, on the default session only: a web page in a browser Task must not reach
 * the project's files.
 */
export function declareSchemes(): void {
  protocol.registerSchemesAsPrivileged([
    { scheme: 'corvana-file', privileges: PRIVILEGES },
    { scheme: 'corvana-asset', privileges: PRIVILEGES },
    { scheme: 'corvana-favicon', privileges: PRIVILEGES },
    { scheme: 'tessaloom-app', privileges: { ...PRIVILEGES, codeCache: true } },
    { scheme: 'tessaloom-docx-media', privileges: PRIVILEGES },
  ])
}
