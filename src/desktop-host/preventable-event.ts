/**
 * Remembers a refusal; preventDefault keeps its `this` even when detached.
 */
export class PreventableEvent {
  defaultPrevented = false
  preventDefault = (): void => {
    this.defaultPrevented = true
  }
}
