import { type ComponentType, lazy } from 'react'

const notLoaded: (() => Promise<unknown>)[] = []

/** A component that is loaded when it is first drawn. `load` answers it, so that modules export it by name. */
export function onDemand<Props>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let loaded: { default: ComponentType<Props> } | undefined
  const loadOnce = async () => {
    loaded = { default: await load() }
    return loaded
  }
  notLoaded.push(loadOnce)
  return lazy(() => (loaded ? atOnce(loaded) : loadOnce()))
}

/** React holds back for a third of a second whatever it had to wait for, even for a promise that is settled. */
function atOnce<Value>(value: Value): Promise<Value> {
  // biome-ignore lint/suspicious/noThenProperty: React asks for nothing more of what it waits for
  return { then: (resolve: (value: Value) => unknown) => resolve(value) } as Promise<Value>
}

/** So long after a press, the page is busy with what it was for, also while it waits for an answer. */
const PRESS_MS = 1000
let lastPress = Number.NEGATIVE_INFINITY
const noticePress = () => {
  lastPress = performance.now()
}

/** Loads the rest while the user looks around, one after another, so that each is there when it is first asked for. */
export function loadInAdvance(): void {
  for (const type of ['pointerdown', 'keydown']) window.addEventListener(type, noticePress, true)
  loadNext()
}

function loadNext(): void {
  const wait = lastPress + PRESS_MS - performance.now()
  if (wait > 0) {
    setTimeout(loadNext, wait)
    return
  }
  requestIdleCallback(() => {
    const load = notLoaded.shift()
    const others = notLoaded.length
    load?.().then(
      () => {
        // What it has brought along is needed as soon as it is.
        notLoaded.unshift(...notLoaded.splice(others))
        loadNext()
      },
      error => {
        // Whoever draws it tries again, and can tell the user.
        console.warn('A part of the page could not be loaded in advance.', error)
      },
    )
  })
}
