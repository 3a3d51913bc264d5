import { createContext, useCallback, useContext, useRef, useSyncExternalStore } from 'react'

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
    this.tell()
  }

  /** Changes the value, and leaves it to the caller when `tell` lets the others know. */
  setUntold(value: Value): void {
    this.#value = value
  }

  tell(): void {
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
 * Around what is kept ready and can't be seen: while it is true nothing in there is drawn again because a store changed.
 */
export const StoresPaused = createContext(false)
const hearNothing = () => () => {}

/**
 * What a component reads of the store: it is drawn again only when that changes. A selector that makes a new object each
 * time needs its own way to tell when that object is the same.
 */
export function useStoreValue<Value, Selected = Value>(
  store: ReadableStore<Value>,
  select: (value: Value) => Selected = value => value as unknown as Selected,
  isSame: (a: Selected, b: Selected) => boolean = Object.is,
): Selected {
  const last = useRef<{ value: Selected }>(undefined)
  const read = useCallback(() => {
    const value = select(store.get())
    if (!last.current || !isSame(last.current.value, value)) last.current = { value }
    return last.current.value
  }, [store, select, isSame])
  return useSyncExternalStore(useContext(StoresPaused) ? hearNothing : store.subscribe, read)
}
