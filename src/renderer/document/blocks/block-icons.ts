/** The icons of blocks whose views are plain elements, as there may be hundreds of them. */
const SHAPES = {
  check: '<path d="m5 12.5 4.5 4.5L19 7.5"/>',
  close: '<path d="m9 6 6 6-6 6"/>',
  copy: '<rect x="8.5" y="8.5" width="11.5" height="11.5" rx="2"/><path d="M15.5 8.5V6a2 2 0 0 0-2-2H6a2 2 0 0 0-2 2v7.5a2 2 0 0 0 2 2h2.5"/>',
  download: '<path d="M12 4v11m-4.5-4.5L12 15l4.5-4.5M5 20h14"/>',
  link: '<path d="M10 14a4 4 0 0 0 6 .4l3-3a4 4 0 0 0-5.700-5.700l-1.500 1.500M14 10a4 4 0 0 0-6-.4l-3 3a4 4 0 0 0 5.700 5.700l1.500-1.500"/>',
  rendered:
    '<rect x="3.5" y="4.5" width="17" height="15" rx="2"/><circle cx="9" cy="10" r="1.6"/><path d="m4 17 5-4 3.5 3 3-2.5 5 4"/>',
  source: '<path d="m8.5 7-5 5 5 5m7-10 5 5-5 5"/>',
  split: '<rect x="3.5" y="4.5" width="17" height="15" rx="2"/><path d="M3.5 12h17"/>',
} as const

export type BlockIcon = keyof typeof SHAPES

const icons = new Map<BlockIcon, Element>()

/** A copy: to read each one from its text again takes longer than to make all the rest of a link. */
export function blockIcon(name: BlockIcon): Element {
  let icon = icons.get(name)
  if (!icon) {
    const place = document.createElement('span')
    place.innerHTML = `<svg aria-hidden="true" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round">${SHAPES[name]}</svg>`
    icon = place.firstElementChild!
    icons.set(name, icon)
  }
  return icon.cloneNode(true) as Element
}
