import { contextBridge } from 'electron'
import { openWorkers } from './open-workers.ts'

/** What the page's own types don't name yet. */
interface TrustedTypes {
  createPolicy(
    name: 'default',
    rules: Record<string, (text: string, type: string, sink: string) => string | null>,
  ): void
}

/**
 * Takes from a page, before its scripts run, the ways out that no content policy covers, and the keyboard of a user who
 * writes beside it.
 */
export function closePage(): void {
  contextBridge.executeInMainWorld({
    func: (workers: string) => {
      Reflect.deleteProperty(globalThis, 'RTCPeerConnection')
      Reflect.deleteProperty(globalThis, 'webkitRTCPeerConnection')
      // For seconds after the user has pressed in the page, the browser would let it take the keyboard from him again.
      /** He is in the page, or is just pressing there. */
      const isUsed = () => document.hasFocus() || /^(?:mouse|pointer)(?:down|up)$|^click$/.test(lastPress())
      const lastPress = () => (globalThis.event?.isTrusted ? globalThis.event.type : '')
      for (const owner of [HTMLElement.prototype, SVGElement.prototype, MathMLElement.prototype, window]) {
        const { focus } = owner
        owner.focus = function (this: typeof owner, ...options: []) {
          if (isUsed()) focus.apply(this, options)
        }
      }
      // A frame from a `javascript:` address would have them again, because nothing of ours runs there. Pages whose
      // policy demands trusted types ask here for every script that comes as text, and get all but those addresses.
      const { trustedTypes } = globalThis as { trustedTypes?: TrustedTypes }
      let isDemanded = false
      trustedTypes?.createPolicy('default', {
        createHTML: text => text,
        createScript: (text, _type, sink) => {
          isDemanded = true
          return sink === 'Location href' ? null : text
        },
        createScriptURL: text => text,
      })
      // Asks, where they are demanded.
      document.createElement('script').text = ' '
      // biome-ignore lint/security/noGlobalEval: its own text
      if (isDemanded) globalThis.eval(workers)
    },
    args: [`(${openWorkers})()`],
  })
}
