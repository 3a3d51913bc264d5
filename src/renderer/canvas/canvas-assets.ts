import type { TLAssetStore } from 'tldraw'
import { resolveMediaUrl, uploadMediaFile } from '../surface/media-url.tsx'

const ASSET_PREFIX = 'asset:'

/** Pictures and videos of a canvas lie in its project; the canvas itself holds only references to them. */
export function createCanvasAssetStore(projectId: () => string | undefined): TLAssetStore {
  const addresses = new Map<string, Promise<string | null>>()
  return {
    async resolve({ props }) {
      const { src } = props
      if (typeof src !== 'string' || src === '') return null
      if (!src.startsWith(ASSET_PREFIX)) return src
      const known = addresses.get(src)
      if (known) return known
      const address = resolveMediaUrl(src, projectId()).catch(() => {
        addresses.delete(src)
        return null
      })
      addresses.set(src, address)
      return address
    },
    async upload(_asset, file) {
      return { src: await uploadMediaFile(file, projectId()) }
    },
  }
}
