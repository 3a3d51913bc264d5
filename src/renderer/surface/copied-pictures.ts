import { isRecord } from '../../shared/unknown-values.ts'
import { assetFileName } from '../files/save-project-asset.ts'
import { resolveMediaUrl } from './media-url.tsx'

/**
 * Pictures on their way from one place of the application to another. Each copies them in its own form, which no other
 * reads: notes cite them by addresses that hold only in their project or beside their file, canvases write out their shapes.
 */
export interface CopiedPicture {
  /** As it was cited where it comes from. */
  address: string
  /** The file beside which it lies, when its address says no more than that. */
  documentFilePath?: string
  name: string
  projectId?: string
}

const TYPE = 'application/x-corvana-pictures'

export function writeCopiedPictures(data: DataTransfer, pictures: readonly CopiedPicture[]): void {
  data.setData(TYPE, JSON.stringify(pictures))
}

/** What a canvas copies is for canvases alone. Its words stand in the plain text. */
export const isOfCanvas = (html: string) => html.includes('<div data-tldraw')

export function copiedPictures(data: Pick<DataTransfer, 'getData'>): CopiedPicture[] {
  try {
    const own = data.getData(TYPE)
    if (own) return (JSON.parse(own) as unknown[]).filter(isPicture)
    const html = data.getData('text/html')
    if (!isOfCanvas(html)) return []
    const { body } = new DOMParser().parseFromString(html, 'text/html')
    const copy = JSON.parse(body.querySelector('[data-tldraw]')!.textContent)
    return picturesOfCanvas(copy.data.assets)
  } catch {
    // Any program can have written this.
    return []
  }
}

function isPicture(value: unknown): value is CopiedPicture {
  return isRecord(value) && typeof value.address === 'string' && typeof value.name === 'string'
}

function picturesOfCanvas(assets: unknown): CopiedPicture[] {
  if (!Array.isArray(assets)) return []
  return assets
    .filter(asset => isRecord(asset) && asset.type === 'image' && isRecord(asset.props))
    .map(({ props }) => ({ address: props.src, name: props.name }))
    .filter(isPicture)
}

/** Those that can be had, as files. */
export async function readCopiedPictures(pictures: readonly CopiedPicture[]): Promise<File[]> {
  const files = await Promise.all(
    pictures.map(async ({ address, documentFilePath, name, projectId }) => {
      try {
        const response = await fetch(await resolveMediaUrl(address, projectId, documentFilePath))
        const content = await response.blob()
        const { type } = content
        return new File([content], assetFileName({ name, type }), { type })
      } catch (error) {
        console.warn('A copied picture could not be read.', error)
        return undefined
      }
    }),
  )
  return files.filter(file => file !== undefined)
}
