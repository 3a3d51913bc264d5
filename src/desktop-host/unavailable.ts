import { EventEmitter } from 'node:events'

/** What JavaScript itself looks for on any object; finding nothing there must stay harmless. */
const LANGUAGE_NAMES = new Set([
  'then',
  'toJSON',
  'constructor',
  'inspect',
  'domain',
  'nodeType',
  'asymmetricMatch',
])

const refuse = (owner: string) =>
  new Proxy(Object.create(null) as object, {
    get(_target, name, receiver) {
      if (typeof name === 'symbol' || name.startsWith('_') || LANGUAGE_NAMES.has(name)) {
        return Reflect.get(Object.prototype, name, receiver)
      }
      if (name in Object.prototype) return Reflect.get(Object.prototype, name, receiver)
      throw new Error(`${owner}.${name} is not available on this host`)
    },
  })

/** An object of Electron's API: what it lacks here fails by name instead of pretending. */
export function platformObject<Members extends object>(name: string, members: Members): Members {
  return Object.setPrototypeOf(members, refuse(name))
}

/** The same for the classes. */
export function refuseTheRest(type: { prototype: object; name: string }): void {
  const root = Object.create(refuse(type.name))
  const emitter = Object.getPrototypeOf(type.prototype) === EventEmitter.prototype
  if (emitter) Object.defineProperties(root, Object.getOwnPropertyDescriptors(EventEmitter.prototype))
  Object.setPrototypeOf(type.prototype, root)
}

/**
 * Electron's objects outlive what they stand for, and then fail at every use but the question whether it is gone. The
 * named members are those that the host itself still needs.
 */
export function retire(object: object, ...kept: string[]): void {
  const names = [object, Object.getPrototypeOf(object)].flatMap(Object.getOwnPropertyNames)
  for (const name of names) {
    if (name === 'constructor' || name === 'isDestroyed' || name.startsWith('_') || kept.includes(name))
      continue
    Object.defineProperty(object, name, {
      configurable: true,
      get() {
        throw new TypeError('Object has been destroyed')
      },
    })
  }
}
