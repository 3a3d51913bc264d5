/*
 * Draws a link block at once from its stored props and fills in the page's title and icon later.
 * Metadata is requested only when the element is near the view. A found title is shown directly
 * and also remembered for the editor, which writes it into the document with a later edit. The
 * caller must call destroy, which ends the waiting and the subscription and makes late answers
 * count for nothing.
 */
import { documentPlaceOf } from '../document-place.ts'
import { followLink } from '../follow-link.ts'
import { blockIcon } from './block-icons.ts'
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
  icon.append(blockIcon('link'))
  // Made for each display, but a plain link shows only the address; there a found title is
  // remembered without being seen.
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
  // The popover is shared by the editor's blocks, so the id has to match too, or other links would
  // appear expanded.
  const isMenuOpen = () => popover.get()?.name === 'pasteAs' && popover.get()?.blockId === block.id
  const stopFollowing = popover.subscribe(() => {
    // Null removes the attribute instead of setting it to "false".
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
        // The view may have been destroyed while the request was running.
        if (!isShown) return
        // An empty title or the host's name gives way to the page's title; one like "Mine" stays.
        if (page.title && !hasOwnTitle({ title, url })) {
          rememberPageTitle(editor, url, page.title)
          name.textContent = page.title
        }
        if (isPageIcon(page.faviconUrl)) showIcon(icon, page.faviconUrl)
      })
      .catch(() => undefined) // Its address says enough.
      .finally(() => loading.remove())
  }
  // Set before the waiting starts: if the callback ran at once, a later "false" would overwrite
  // its "true".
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
  // Set after the listener is attached; until the image has loaded, the link sign stays in place.
  image.src = address
}
