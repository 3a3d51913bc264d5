import { documentPlaceOf } from '../document-place.ts'
import { followLink } from '../follow-link.ts'
import { blockPopoverOf } from './block-popover.ts'
import { hasOwnTitle, rememberPageTitle } from './found-titles.ts'
import {
  hostFallbackTitle,
  type LinkPreviewDisplay,
  type LinkPreviewProps,
  linkPreviewDisplay,
} from './link-preview.ts'
import { whenNear } from './near-view.ts'
import { isPageIcon, readPageMetadata } from './page-metadata.ts'

const LINK_PREVIEW_MIN_HEIGHTS: Record<LinkPreviewDisplay, number> = { card: 58, link: 36, mention: 24 }

const LINK_ICON =
  '<svg aria-hidden="true" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"><path d="M10 14a4 4 0 0 0 6 .4l3-3a4 4 0 0 0-5.700-5.700l-1.500 1.500M14 10a4 4 0 0 0-6-.4l-3 3a4 4 0 0 0 5.700 5.700l1.500-1.500"/></svg>'

function part(name: string, className: string, text = ''): HTMLElement {
  const element = document.createElement(name)
  element.className = className
  element.textContent = text
  return element
}

/** A link to a page as a line, a mention or a card. Its title and icon come when it is near the view. */
export function linkPreviewView(
  block: { id: string; props: LinkPreviewProps },
  editor: object,
): { destroy: () => void; dom: HTMLElement } {
  const { title, url } = block.props
  const display = linkPreviewDisplay(block.props.display)
  const dom = part('div', 'document-link-preview')
  dom.contentEditable = 'false'
  dom.style.minHeight = `${LINK_PREVIEW_MIN_HEIGHTS[display]}px`
  const button = document.createElement('button')
  button.type = 'button'
  button.dataset.linkPreviewStyle = display
  button.title = url
  const icon = part('span', 'document-link-preview__icon')
  icon.innerHTML = LINK_ICON
  const name = part('span', 'document-link-preview__title', title || hostFallbackTitle(url))
  const address = part('span', 'document-link-preview__address', url)
  if (display === 'card') {
    const words = part('span', 'document-link-preview__words')
    words.append(name, address)
    button.append(icon, words)
  } else if (display === 'mention') button.append(icon, name)
  else button.append(address)
  button.addEventListener('click', () => {
    void followLink(editor as never, url, documentPlaceOf(editor))
  })
  dom.append(button)

  const popover = blockPopoverOf(editor)
  const isMenuOpen = () => popover.get()?.name === 'pasteAs' && popover.get()?.blockId === block.id
  const stopFollowing = popover.subscribe(() => {
    button.ariaExpanded = isMenuOpen() ? 'true' : null
  })

  let isShown = true
  const load = () => {
    const loading = part('span', 'document-link-preview__loading')
    loading.role = 'status'
    loading.ariaLabel = 'Fetching page metadata'
    button.append(loading)
    readPageMetadata(url)
      .then(page => {
        if (!isShown) return
        if (page.title && !hasOwnTitle({ title, url })) {
          rememberPageTitle(editor, url, page.title)
          name.textContent = page.title
        }
        if (isPageIcon(page.faviconUrl)) showIcon(icon, page.faviconUrl)
      })
      .catch(() => undefined) // Its address says enough.
      .finally(() => loading.remove())
  }
  dom.dataset.nodeViewHydrated = 'false'
  const stopWaiting = whenNear(dom, () => {
    dom.dataset.nodeViewHydrated = 'true'
    load()
  })
  return {
    destroy: () => {
      isShown = false
      stopWaiting()
      stopFollowing()
    },
    dom,
  }
}

function showIcon(place: HTMLElement, address: string): void {
  const image = new Image()
  image.alt = ''
  image.draggable = false
  // One that can't be read leaves the sign for a link.
  image.addEventListener('load', () => place.replaceChildren(image))
  image.src = address
}
