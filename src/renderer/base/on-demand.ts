import { type ComponentType, lazy } from 'react'
import { keptText } from './kept-value.ts'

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

/** A large part takes a moment in which no key is answered: who is at work is left alone. */
const PAUSE_MS = 500
let busyUntil: number | undefined

function followInput(): void {
  const note = () => {
    busyUntil = performance.now() + PAUSE_MS
  }
  note()
  // Aids for people who can't point click without a pointer.
  for (const type of ['click', 'keydown', 'pointerdown', 'pointermove', 'wheel'])
    window.addEventListener(type, note, { capture: true, passive: true })
}

/** Set by tests: each of their pages is soon gone again, and would load everything for nobody. */
const loadsOnDemand = keptText(
  'corvana-loads-on-demand',
  stored => stored,
  '',
  () => sessionStorage,
)

/** Loads the rest while the user looks around, one after another, so that each is there when it is first asked for. */
export function loadInAdvance(): void {
  if (loadsOnDemand.read()) return
  if (busyUntil === undefined) followInput()
  const wait = (busyUntil ?? 0) - performance.now()
  if (wait > 0) setTimeout(loadInAdvance, wait)
  else requestIdleCallback(loadNext)
}

function loadNext(): void {
  // A page that was busy hears of its first idle moment late, and the user may be at work again.
  if ((busyUntil ?? 0) > performance.now()) {
    loadInAdvance()
    return
  }
  const load = notLoaded.shift()
  const others = notLoaded.length
  load?.().then(
    () => {
      // What it has brought along is needed as soon as it is.
      notLoaded.unshift(...notLoaded.splice(others))
      loadInAdvance()
    },
    error => {
      // Whoever draws it tries again, and can tell the user.
      console.warn('A part of the page could not be loaded in advance.', error)
    },
  )
}
