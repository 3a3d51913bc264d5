import path from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'

/*
 * Chromium gives frames, fetches and modules only to addresses it knows how to load. So the application's files
 * and schemes reach it as hosts below `localhost`, which the host answers itself, and everything that the main
 * process sees is written back:
 *
 *   file:///a/b.html        http://app.localhost/a/b.html
 *   scheme://place/path     http://place.scheme.localhost/path
 */
export const FILE_ORIGIN = 'http://app.localhost'

/** Where the preloads of pages ask the host itself. */
export const ASK_ADDRESS = `${FILE_ORIGIN}/ask-the-host`

export interface SchemePrivileges {
  standard?: boolean
  secure?: boolean
  bypassCSP?: boolean
  supportFetchAPI?: boolean
  corsEnabled?: boolean
  stream?: boolean
  codeCache?: boolean
}

const schemes = new Map<string, SchemePrivileges>()

export function declareSchemes(list: { scheme: string; privileges?: SchemePrivileges }[]): void {
  for (const { scheme, privileges } of list) schemes.set(scheme, privileges ?? {})
}

export const declaredSchemes = (): string[] => [...schemes.keys()]

export function toBrowserAddress(address: string): string {
  if (/^file:/i.test(address)) {
    const { search, hash } = new URL(address)
    return `${FILE_ORIGIN}${pathToFileURL(fileURLToPath(address.replace(/[?#].*$/s, ''))).pathname}${search}${hash}`
  }
  const [, scheme, place, rest] = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/is.exec(address) ?? []
  if (!scheme || !schemes.has(scheme.toLowerCase())) return address
  return `http://${place ? `${place}.` : ''}${scheme.toLowerCase()}.localhost${rest || '/'}`
}

export function fromBrowserAddress(address: string): string {
  if (address === FILE_ORIGIN || address.startsWith(`${FILE_ORIGIN}/`)) {
    return `file://${address.slice(FILE_ORIGIN.length)}`
  }
  const [, host, rest] = /^http:\/\/([^/?#]*)\.localhost(.*)$/is.exec(address) ?? []
  if (host === undefined) return address
  const scheme = [...schemes.keys()].find(name => host === name || host.endsWith(`.${name}`))
  if (!scheme) return address
  return `${scheme}://${host.slice(0, -scheme.length - 1)}${rest}`
}

const servedFolders = new Set<string>()

/** A page may load what lies beside it, as it may from a folder on disk, and nothing else of the machine. */
export function serveFolderOf(file: string): void {
  servedFolders.add(path.dirname(path.resolve(file)) + path.sep)
}

export const isServedFile = (file: string): boolean =>
  [...servedFolders].some(folder => path.resolve(file).startsWith(folder))

/**
 * A page's policy names the schemes; the browser asks for their `localhost` form, which must be allowed with them. So must
 * the preload's questions to the host, even where the page may connect to nothing.
 */
export function widenPolicy(policy: string): string {
  const widened = [...schemes.keys()].reduce(
    (text, scheme) =>
      text.replace(new RegExp(`(^|[\\s;])${scheme}:(?=[\\s;]|$)`, 'g'), match => {
        return `${match} http://*.${scheme}.localhost`
      }),
    policy,
  )
  // A header may hold several.
  return widened.split(',').map(allowQuestions).join()
}

function allowQuestions(policy: string): string {
  const directives = policy.split(';').map(text => text.trim())
  const limits = (name: string) => directives.find(text => text.toLowerCase().startsWith(`${name} `))
  const connections = limits('connect-src')
  const sources = (connections ?? limits('default-src'))?.split(/\s+/).slice(1)
  if (!sources) return policy
  const allowed = ['connect-src', ...sources.filter(source => source !== "'none'"), ASK_ADDRESS].join(' ')
  return [...directives.filter(text => text !== connections), allowed].join('; ')
}

/** The script that lets a page go on using the schemes by name where Chromium would refuse them. */
export function schemeScript(): string {
  return `(${installSchemes})(${JSON.stringify([...schemes.keys()])})`
}

function installSchemes(names: string[]) {
  const map = (address: unknown): unknown => {
    const match = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/is.exec(String(address))
    if (!match || !names.includes(match[1]!.toLowerCase())) return address
    return `http://${match[2] ? `${match[2]}.` : ''}${match[1]!.toLowerCase()}.localhost${match[3] || '/'}`
  }
  const { fetch } = window
  window.fetch = (input, init) => fetch(input instanceof Request ? input : (map(input) as string), init)
  const { open } = XMLHttpRequest.prototype
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...rest: unknown[]) {
    return Reflect.apply(open, this, [method, map(url), ...rest])
  }

  const mapSource = (prototype: HTMLElement, applies: (element: HTMLElement) => boolean) => {
    const source = Object.getOwnPropertyDescriptor(prototype, 'src')!
    const { setAttribute } = Element.prototype
    Object.defineProperties(prototype, {
      src: {
        ...source,
        set(this: HTMLElement, value: unknown) {
          source.set!.call(this, applies(this) ? map(value) : value)
        },
      },
      setAttribute: {
        configurable: true,
        writable: true,
        value(this: HTMLElement, name: string, value: unknown) {
          setAttribute.call(this, name, String(/^src$/i.test(name) && applies(this) ? map(value) : value))
        },
      },
    })
  }
  mapSource(HTMLIFrameElement.prototype, () => true)
  // Players take a part of a file for the whole unless it comes over http, and then they fail to seek.
  mapSource(HTMLMediaElement.prototype, () => true)
  mapSource(HTMLSourceElement.prototype, () => true)
  // A plain image is answered under its own address; only one that asks for permission is refused there.
  mapSource(HTMLImageElement.prototype, element => (element as HTMLImageElement).crossOrigin !== null)
}
