import { randomUUID } from 'node:crypto'
import { notFound } from './file-previews.ts'
import { CLOSED_PAGE_POLICY, currentRealRoot } from './visualizations.ts'

/**
 * Pages that agents have designed on canvases. A canvas may show any number of them, so each is kept until its frame is
 * gone. They run like visualisations, and may use forms and the project's pictures besides.
 */

const POLICY = CLOSED_PAGE_POLICY.replace('sandbox ', 'sandbox allow-forms ').replace(
  'img-src ',
  'img-src corvana-asset: ',
)
const ASSET_REFERENCE = /\basset:(sha256-[0-9a-f]{64})\b/g

interface DesignedPage {
  html: string
  /** The real path of the workspace that it belongs to. */
  root: string
}

const pages = new Map<string, DesignedPage>()

export async function openDesignedPage(html: string): Promise<string> {
  const root = (await currentRealRoot()) ?? ''
  // A window that was loaded anew has closed none of its pages.
  for (const [url, page] of pages) if (page.root !== root) pages.delete(url)
  const url = `corvana-file://design/${randomUUID()}`
  pages.set(url, { html, root })
  return url
}

export function closeDesignedPage(url: string): void {
  pages.delete(url)
}

export async function serveDesignedPage(url: string): Promise<Response> {
  const page = pages.get(url)
  if (!page || page.root !== ((await currentRealRoot()) ?? '')) return notFound()
  return new Response(page.html.replace(ASSET_REFERENCE, 'corvana-asset://preview/$1'), {
    headers: {
      'cache-control': 'no-store',
      'content-security-policy': POLICY,
      'content-type': 'text/html; charset=utf-8',
      'x-content-type-options': 'nosniff',
    },
  })
}
