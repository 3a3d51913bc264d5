import { useSyncExternalStore } from 'react'

/** What those get who may read a store and not change it. The members can be handed around alone. */
export interface ReadableStore<Value> {
  readonly get: () => Value
  readonly subscribe: (subscriber: () => void) => () => void
}

/** One value that parts of the page share without owning each other. Setting the same value again tells nobody. */
export class ValueStore<Value> implements ReadableStore<Value> {
  #value: Value
  readonly #subscriptions = new Set<{ readonly tell: () => void }>()

  constructor(value: Value) {
    this.#value = value
  }

  readonly get = (): Value => this.#value

  set(value: Value): void {
    if (Object.is(value, this.#value)) return
    this.#value = value
    // Whoever subscribes while others are told has the new value already, and whoever has left hears nothing more.
    for (const subscription of [...this.#subscriptions]) {
      if (!this.#subscriptions.has(subscription)) continue
      try {
        subscription.tell()
      } catch (error) {
        console.error('A part of the page failed to follow a change.', error)
      }
    }
  }

  readonly subscribe = (subscriber: () => void): (() => void) => {
    // An object of its own for each, so that one function can subscribe twice and leave once.
    const subscription = { tell: subscriber }
    this.#subscriptions.add(subscription)
    return () => this.#subscriptions.delete(subscription)
  }
}

/**
 * What a component reads of the store: it is drawn again only when that changes. The selector must answer the same
 * object as long as nothing changed.
 */
export function useStoreValue<Value, Selected = Value>(
  store: ReadableStore<Value>,
  select: (value: Value) => Selected = value => value as unknown as Selected,
): Selected {
  return useSyncExternalStore(store.subscribe, () => select(store.get()))
}
