import { useSyncExternalStore } from 'react'

/** One value that parts of the page share without owning each other. Setting the same value again tells nobody. */
export class ValueStore<Value> {
  #value: Value
  readonly #subscribers = new Set<() => void>()

  constructor(value: Value) {
    this.#value = value
  }

  readonly get = (): Value => this.#value

  set(value: Value): void {
    if (Object.is(value, this.#value)) return
    this.#value = value
    for (const subscriber of this.#subscribers) subscriber()
  }

  readonly subscribe = (subscriber: () => void): (() => void) => {
    this.#subscribers.add(subscriber)
    return () => this.#subscribers.delete(subscriber)
  }
}

/**
 * What a component reads of the store: it is drawn again only when that changes. The selector must answer the same
 * object as long as nothing changed.
 */
export function useStoreValue<Value, Selected = Value>(
  store: ValueStore<Value>,
  select: (value: Value) => Selected = value => value as unknown as Selected,
): Selected {
  return useSyncExternalStore(store.subscribe, () => select(store.get()))
}
