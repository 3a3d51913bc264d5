import type { TLAsset, TLAssetId, TLShapeId, TLStore } from 'tldraw'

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
  follow(store: TLStore): (() => void)[] {
    const { sideEffects } = store
    const isMissing = ({ props, type }: TLAsset) => type !== 'bookmark' && !props.src
    return [
      sideEffects.registerAfterCreateHandler('asset', asset => {
        if (isMissing(asset)) this.#ids.add(asset.id)
      }),
      sideEffects.registerAfterChangeHandler('asset', (_before, asset) => {
        if (!isMissing(asset)) this.#end(asset.id)
      }),
      sideEffects.registerAfterDeleteHandler('asset', ({ id }) => {
        // It couldn't be stored: without it there is nothing to see but a frame.
        if (this.#ids.has(id)) store.remove(shapesWith(store, id))
        this.#end(id)
      }),
    ]
  }

  #end(id: string): void {
    if (!this.#ids.delete(id) || !this.isEmpty) return
    const waiting = this.#waiting
    this.#waiting = []
    for (const resolve of waiting) resolve()
  }
}

function shapesWith(store: TLStore, assetId: TLAssetId): TLShapeId[] {
  return store
    .allRecords()
    .flatMap(record =>
      record.typeName === 'shape' && 'assetId' in record.props && record.props.assetId === assetId
        ? [record.id]
        : [],
    )
}
