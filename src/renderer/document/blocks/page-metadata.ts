import type { ipc as client } from '../../base/ipc.ts'

type LinkMetadata = Awaited<ReturnType<(typeof client)['client']['linkPreview']['getLinkPreviewMetadata']>>

const MAX_PAGES = 500
const pages = new Map<string, Promise<LinkMetadata>>()

/** The title and the icon of a page, asked for once while the application runs. */
export function readPageMetadata(url: string): Promise<LinkMetadata> {
  let page = pages.get(url)
  if (!page) {
    page = import('../../base/ipc.ts').then(({ ipc }) =>
      ipc.client.linkPreview.getLinkPreviewMetadata({ url }),
    )
    pages.set(url, page)
    // It may be there the next time that somebody looks.
    page.catch(() => pages.delete(url))
    const [oldest] = pages.keys()
    if (pages.size > MAX_PAGES && oldest !== undefined) pages.delete(oldest)
  }
  return page
}

const MAX_ICON_LENGTH = 350 * 1024
const ICON = /^data:image\/(?:avif|gif|jpeg|png|vnd\.microsoft\.icon|webp|x-icon);base64,[a-z\d+/]+=*$/i

export const isPageIcon = (address: string | undefined): address is string =>
  address !== undefined && address.length <= MAX_ICON_LENGTH && ICON.test(address)
