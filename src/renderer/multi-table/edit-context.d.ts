/** What TypeScript's own list of the browser's types doesn't have yet: https://www.w3.org/TR/edit-context/ */

interface CharacterBoundsUpdateEvent extends Event {
  readonly rangeEnd: number
  readonly rangeStart: number
}

interface EditContext extends EventTarget {
  readonly text: string
  updateCharacterBounds(rangeStart: number, bounds: DOMRect[]): void
  updateControlBounds(bounds: DOMRect): void
  updateSelection(start: number, end: number): void
  updateSelectionBounds(bounds: DOMRect): void
  updateText(start: number, end: number, text: string): void
}

declare const EditContext: new () => EditContext

/**
 * Without a top-level import or export these declarations are global, so this one merges with the
 * browser's own HTMLElement. Adding either would turn it into a separate, local type.
 */
interface HTMLElement {
  editContext: EditContext | null
}
