import { isRecord, trimmedText } from '../unknown-values.ts'

/** Both the main process and the pages have it; this folder is compiled without the types of either. */
declare const URL: new (address: string) => { pathname: string; hostname: string }

/** One item of a File, Link or Superlink cell. The cell holds the list as text. */
export interface AttachmentItem {
  id: string
  name: string
  /** Relative to the document, when the file came from the workspace. */
  relativePath?: string
  type: 'file' | 'link'
  url: string
}

export function parseLinkItems(text: string): AttachmentItem[] {
  const trimmed = text.trim()
  if (trimmed === '') return []
  const stored = parseJson(trimmed)
  const entries = isRecord(stored) && 'items' in stored ? stored.items : stored
  if (Array.isArray(entries)) return normalizeAttachmentItems(entries)
  // Cells once held a bare address.
  if (/^https?:\/\//i.test(trimmed)) {
    return [{ id: 'legacy-link', name: linkDisplayName(trimmed), type: 'link', url: trimmed }]
  }
  return []
}

/** Items with an address, completed, each address once as a file and once as a link. */
export function normalizeAttachmentItems(entries: readonly unknown[]): AttachmentItem[] {
  const items = new Map<string, AttachmentItem>()
  for (const entry of entries) {
    if (!isRecord(entry)) continue
    const type = entry.type === 'link' ? 'link' : 'file'
    const url = trimmedText(entry.url)
    const key = `${type} ${url}`
    if (url === '' || items.has(key)) continue
    items.set(key, {
      id: trimmedText(entry.id) || `${type}-${url}`,
      name: trimmedText(entry.name) || linkDisplayName(url),
      ...(typeof entry.relativePath === 'string' && { relativePath: entry.relativePath.trim() }),
      type,
      url,
    })
  }
  return [...items.values()]
}

export function serializeLinkItems(items: readonly AttachmentItem[]): string {
  const normalized = normalizeAttachmentItems(items)
  return normalized.length === 0 ? '' : JSON.stringify({ items: normalized })
}

/** Names and addresses, for cells that become text. */
export function linkItemsToPlainText(text: string): string {
  return parseLinkItems(text)
    .map(item => `${item.name} ${item.url}`.trim())
    .join(' ')
}

/** The same for people. The bytes of a file that lies in the cell are no words: any letter would be found in them. */
export function linkItemsToReadableText(text: string): string {
  return parseLinkItems(text)
    .map(({ name, url }) => (url.startsWith('data:') ? name : `${name} ${url}`))
    .join(' ')
}

/** The last part of an address's path, else its host. */
export function linkDisplayName(url: string): string {
  try {
    const { pathname, hostname } = new URL(url)
    const segment = pathname.split('/').findLast(part => part !== '')
    return decodeURIComponent(segment ?? (hostname || url))
  } catch {
    // Not an address, or a stray "%" in it: it stands for itself.
    return url
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
