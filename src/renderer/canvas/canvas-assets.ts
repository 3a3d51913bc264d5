import type { TLAssetStore } from 'tldraw'
import { trackContentActionFailed } from '../base/analytics.ts'
import { saveProjectAsset } from '../files/save-project-asset.ts'
import { resolveMediaUrl } from '../surface/media-url.tsx'

const ASSET_PREFIX = 'asset:'

/** Pictures and videos of a canvas lie in its project; the canvas itself holds only references to them. */
export function createCanvasAssetStore(projectIdOf: () => string | undefined): TLAssetStore {
  const addresses = new Map<string, string>()
  return {
    async resolve({ props }) {
      const { src } = props
      if (typeof src !== 'string' || src === '') return null
      if (!src.startsWith(ASSET_PREFIX)) return src
      const known = addresses.get(src)
      if (known !== undefined) return known
      const address = await resolveMediaUrl(src, projectIdOf()).catch(() => null)
      if (address !== null) addresses.set(src, address)
      return address
    },
    async upload(_asset, file) {
      const projectId = projectIdOf()
      if (projectId === undefined) return { src: await readDataUrl(file) }
      try {
        const { fileName, fileUrl, index, src } = await saveProjectAsset(file, projectId, {
          mimeType: file.type,
        })
        addresses.set(src, fileUrl)
        return { meta: { fileName, index }, src }
      } catch (error) {
        trackContentActionFailed('upload', 'asset', error)
        throw error
      }
    },
  }
}

function readDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(new Error('Unable to read canvas asset.'))
    reader.readAsDataURL(file)
  })
}
