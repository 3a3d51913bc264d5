import { isClosing, isUsable, layerOf } from './layers.ts'

/** Where the user was, to go on there behind a menu or a dialog, until he turns to something else. */
export class WaysBack {
  /** What had the keyboard before a menu or a dialog; null where that was nobody who keeps it. */
  #before = new WeakMap<Element, Element | null>()
  /** By what takes letters: the place in it, and what that is part of. A cell may have gone, but not its table. */
  #within = new WeakMap<Element, (Element | null | undefined)[]>()

  forget(): void {
    this.#before = new WeakMap()
    this.#within = new WeakMap()
  }

  noteLayer(layer: Element, before: Element | null): void {
    if (!this.#before.has(layer)) this.#before.set(layer, before)
  }

  /** Undefined where he has turned to something else in it. A menu may close with the one that it came from. */
  behind(layer: Element): Element | null | undefined {
    const before = this.#before.get(layer)
    const closing = before && isClosing(before) && layerOf(before)
    return closing ? this.behind(closing) : before
  }

  noteWithin(taker: Element, place: Element): void {
    this.#within.set(taker, [place, place.parentElement?.closest('[tabindex="-1"]')])
  }

  within(taker: Element): HTMLElement | undefined {
    const isThere = (place: Element | null | undefined): place is HTMLElement =>
      place instanceof HTMLElement &&
      place !== taker &&
      taker.contains(place) &&
      isUsable(place) &&
      !isClosing(place) &&
      // A cell that its table has let go of: to be given the keyboard would choose it again.
      place.getAttribute('aria-selected') !== 'false'
    return this.#within.get(taker)?.find(isThere)
  }
}
