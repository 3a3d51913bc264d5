import { normalizeFaviconUrl } from '../../shared/tasks/browser-address.ts'

const MOST_BYTES = 1024 * 1024

function iconAddress(request: string): string | null {
  const [, encoded = ''] = /^corvana-favicon:\/\/icon\/([^?#]*)/.exec(request) ?? []
  try {
    return normalizeFaviconUrl(decodeURIComponent(encoded))
  } catch {
    // Broken escapes.
    return null
  }
}

/** The whole body, or nothing when it is larger than any icon. */
async function readIcon(response: Response): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const announced = response.headers.get('content-length')
  const isTooLarge = announced !== null && !(/^\d+$/.test(announced) && Number(announced) <= MOST_BYTES)
  if (isTooLarge) {
    await response.body?.cancel()
    return undefined
  }
  const chunks: Uint8Array[] = []
  let size = 0
  // Leaving the loop ends the download.
  for await (const chunk of response.body ?? []) {
    size += chunk.length
    if (size > MOST_BYTES) return undefined
    chunks.push(chunk)
  }
  return Uint8Array.from(Buffer.concat(chunks))
}

type Fetch = (url: string) => Promise<Response>

/** Serves the icons of web pages to the application's own. */
export async function serveFavicon({ url }: Pick<Request, 'url'>, fetchIcon: Fetch): Promise<Response> {
  const notFound = () => new Response('Not found', { status: 404 })
  const icon = iconAddress(url)
  if (icon === null) return notFound()
  try {
    const response = await fetchIcon(icon)
    const type = response.headers.get('content-type') ?? ''
    if (!response.ok || !type.startsWith('image/')) {
      await response.body?.cancel()
      return notFound()
    }
    const body = await readIcon(response)
    if (!body) return notFound()
    return new Response(body, {
      status: response.status,
      headers: {
        'cache-control': 'private, max-age=300',
        'content-type': type,
        'x-content-type-options': 'nosniff',
      },
    })
  } catch {
    // The site can't be reached; its Task shows the plain icon.
    return notFound()
  }
}
