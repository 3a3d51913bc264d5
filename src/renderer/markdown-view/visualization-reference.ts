/**
 * How an agent shows an HTML page that it wrote: a marker of private-use characters around a small JSON object, alone
 * in a paragraph. Through the Markdown tree it travels as a link to an address that nothing can answer.
 */

export interface VisualizationReference {
  path: string
  title?: string
  wide: boolean
}

const OPEN = '\uE200visualize\uE202'
const CLOSE = '\uE201'
const MAX_LENGTH = 16_384
const MAX_PATH_LENGTH = 4096
const MAX_TITLE_LENGTH = 200
const PATH = /^(?:\/|[a-z]:[\\/])[^\0-\x1f]*\.html?$/i
const ADDRESS = 'https://corvana-visualization.invalid/preview'

export function parseVisualizationReference(text: string): VisualizationReference | undefined {
  if (text.length > MAX_LENGTH || !text.startsWith(OPEN) || !text.endsWith(CLOSE)) return undefined
  let fields: { mode?: unknown; path?: unknown; title?: unknown } | null
  try {
    fields = JSON.parse(text.slice(OPEN.length, -CLOSE.length))
  } catch {
    return undefined
  }
  const path = fields?.path
  if (typeof path !== 'string' || path.length > MAX_PATH_LENGTH || !PATH.test(path)) return undefined
  const title = typeof fields?.title === 'string' ? fields.title.trim().slice(0, MAX_TITLE_LENGTH) : ''
  return { path, ...(title && { title }), wide: fields?.mode === 'wide' }
}

/** What stands in the place of a paragraph that holds a marker, or the beginning of one; undefined for any other. */
export function readVisualizationParagraph(text: string): VisualizationReference | string | undefined {
  const isMarker = text.startsWith(OPEN) || (text !== '' && OPEN.startsWith(text))
  const end = text.indexOf(CLOSE)
  if (!isMarker || (end !== -1 && end !== text.length - 1)) return undefined
  if (end === -1) return 'Visualization reference incomplete…'
  return parseVisualizationReference(text) ?? 'Visualization reference unavailable.'
}

export function visualizationLinkFor({ path, title, wide }: VisualizationReference): string {
  const query = new URLSearchParams({ path, ...(title && { title }), ...(wide && { mode: 'wide' }) })
  return `${ADDRESS}?${query}`
}

export function visualizationReferenceFromLink(href: string): VisualizationReference | undefined {
  if (!href.startsWith(`${ADDRESS}?`)) return undefined
  const query = new URLSearchParams(href.slice(ADDRESS.length))
  const title = query.get('title')
  const path = query.get('path') ?? ''
  return PATH.test(path) ? { path, ...(title && { title }), wide: query.get('mode') === 'wide' } : undefined
}
