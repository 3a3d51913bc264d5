import type { TLAsset, TLStore } from 'tldraw'

/** Pictures and videos that lie on the canvas already, and whose files are still on their way into the project. */
export class PendingUploads {
  readonly #ids = new Set<string>()
  #waiting: (() => void)[] = []

  get isEmpty(): boolean {
    return this.#ids.size === 0
  }

  /** Resolves once each has its address, or was given up. */
  settled(): Promise<void> | undefined {
    return this.isEmpty ? undefined : new Promise(resolve => this.#waiting.push(resolve))
  }

  /** The answered functions end it. */
  follow({ sideEffects }: TLStore): (() => void)[] {
    const isMissing = ({ props, type }: TLAsset) => type !== 'bookmark' && !props.src
    return [
      sideEffects.registerAfterCreateHandler('asset', asset => {
        if (isMissing(asset)) this.#ids.add(asset.id)
      }),
      sideEffects.registerAfterChangeHandler('asset', (_before, asset) => {
        if (!isMissing(asset)) this.#end(asset.id)
      }),
      sideEffects.registerAfterDeleteHandler('asset', ({ id }) => this.#end(id)),
    ]
  }

  #end(id: string): void {
    if (!this.#ids.delete(id) || !this.isEmpty) return
    const waiting = this.#waiting
    this.#waiting = []
    for (const resolve of waiting) resolve()
  }
}
