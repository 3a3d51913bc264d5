/*
 * Routes the requests of two address schemes to the code that answers them. Previews are told
 * apart by host name alone, and a host that isn't listed goes to the file previews. Assets are
 * looked up in whichever project is open when the request comes, and whatever fails on the way
 * ends as a not-found answer.
 */
import { ASSET_ID_PATTERN } from '../../shared/workspace-record.ts'
import { readCurrentWorkspaceRoot } from '../project/current-workspace.ts'
import { projectStore } from '../project/project-store.ts'
import { serveDesignedPage } from './designed-pages.ts'
import { contentHeaders, notFound, serveFilePreview } from './file-previews.ts'
import { respondWithFileRange } from './file-range-response.ts'
import { serveText } from './text-offers.ts'
import { serveVisualization } from './visualizations.ts'

/** Answers `corvana-file:` addresses: pages of agents, long texts, the user's files and, by an id, single assets. */
export async function servePreview(request: Request): Promise<Response> {
  const { hostname } = new URL(request.url)
  if (hostname === 'visualization') return serveVisualization(request.url)
  if (hostname === 'design') return serveDesignedPage(request.url)
  return hostname === 'text' ? serveText(request) : serveFilePreview(request)
}

/** Answers `corvana-asset://preview/<asset id>/<name>` with an asset of the open project. */
export async function serveAsset(request: Request): Promise<Response> {
  try {
    const { hostname, pathname } = new URL(request.url)
    // The path "/abc/photo.png" splits into "", "abc" and "photo.png", so the id is at 1.
    // Malformed percent codes throw here and end in the catch below.
    const assetRef = decodeURIComponent(pathname.split('/')[1] ?? '')
    const root = await readCurrentWorkspaceRoot()
    if (hostname !== 'preview' || !ASSET_ID_PATTERN.test(assetRef) || root === undefined) return notFound()
    const asset = await projectStore().resolveWorkspaceAsset(root, assetRef)
    if (!asset) return notFound()
    // Without the await a rejected promise would leave the try block, and the caller would get an
    // error instead of not-found.
    return await respondWithFileRange(
      asset.filePath,
      { ...contentHeaders(asset.mimeType), 'access-control-allow-origin': '*' },
      request.headers.get('range'),
    )
  } catch (error) {
    console.warn('[corvana] An asset could not be served:', error)
    return notFound()
  }
}
