import { useCallback, useRef, useSyncExternalStore } from 'react'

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
 * What a component reads of the store: it is drawn again only when that changes. A selector that makes a new object each
 * time needs its own way to tell when that object is the same.
 */
export function useStoreValue<Value, Selected = Value>(
  store: ValueStore<Value>,
  select: (value: Value) => Selected = value => value as unknown as Selected,
  isSame: (a: Selected, b: Selected) => boolean = Object.is,
): Selected {
  const last = useRef<{ value: Selected }>(undefined)
  const read = useCallback(() => {
    const value = select(store.get())
    if (!last.current || !isSame(last.current.value, value)) last.current = { value }
    return last.current.value
  }, [store, select, isSame])
  return useSyncExternalStore(store.subscribe, read)
}
