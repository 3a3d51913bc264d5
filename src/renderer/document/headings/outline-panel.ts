import { ValueStore } from '../../base/value-store.ts'

export type OutlineMode = 'collapsed' | 'pinned' | 'preview'

export const OUTLINE_HOVER_DELAYS = { close: 120, open: 100 }

/** Whether the outline's panel is open: it previews itself to whoever rests on it, and stays for who clicks. */
export class OutlinePanel {
  readonly mode = new ValueStore<OutlineMode>('collapsed')
  #timer: ReturnType<typeof setTimeout> | undefined

  /** The pointer or the keyboard has come to the trigger. */
  approach(): void {
    this.stay()
    if (this.mode.get() !== 'collapsed') return
    this.#timer = setTimeout(() => this.mode.set('preview'), OUTLINE_HOVER_DELAYS.open)
  }

  /** It is in the panel now. */
  stay(): void {
    clearTimeout(this.#timer)
  }

  leave(): void {
    this.stay()
    if (this.mode.get() !== 'preview') return
    this.#timer = setTimeout(() => this.mode.set('collapsed'), OUTLINE_HOVER_DELAYS.close)
  }

  toggle(): void {
    this.stay()
    this.mode.set(this.mode.get() === 'pinned' ? 'collapsed' : 'pinned')
  }

  togglePin(): void {
    this.stay()
    this.mode.set(this.mode.get() === 'pinned' ? 'preview' : 'pinned')
  }

  close(): void {
    this.stay()
    this.mode.set('collapsed')
  }
}
