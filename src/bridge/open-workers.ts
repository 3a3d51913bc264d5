/**
 * A page's workers are held to its policy, but not to what it allows: where scripts must be trusted, text is none to
 * them. From now on every worker that the page starts allows it first, and so do the workers that this one starts.
 *
 * Runs in the page's world and, as text, in its workers: it may use nothing but their globals.
 */
export function openWorkers(): void {
  const { createObjectURL, revokeObjectURL } = URL
  /** Most pages let an address go as soon as they have made the worker. */
  const blobs = new Map<string, Blob>()
  URL.createObjectURL = new Proxy(createObjectURL, {
    apply(create, self, parameters) {
      const address = Reflect.apply(create, self, parameters)
      if (parameters[0] instanceof Blob) blobs.set(address, parameters[0])
      return address
    },
  })
  URL.revokeObjectURL = new Proxy(revokeObjectURL, {
    apply(revoke, self, parameters) {
      blobs.delete(String(parameters[0]))
      return Reflect.apply(revoke, self, parameters)
    },
  })

  const allow = `{
    const pass = text => text
    trustedTypes.createPolicy('default', { createHTML: pass, createScript: pass, createScriptURL: pass });
    (${openWorkers})()
  }`
  const addressOf = (part: BlobPart) => createObjectURL(new Blob([part], { type: 'text/javascript' }))
  const dataAddress = (code: string) => `data:text/javascript,${encodeURIComponent(code)}`

  globalThis.Worker = new Proxy(Worker, {
    construct(make, parameters, newTarget) {
      const [address, options] = parameters as ConstructorParameters<typeof Worker>
      const [given = '', ...fragment] = String(address).split(/(?=#)/)
      if (!/^(blob|data):/i.test(given)) return Reflect.construct(make, parameters, newTarget)
      const blob = blobs.get(given)
      // What a worker imports must say that it is a script. The worker itself needn't.
      const script = blob
        ? addressOf(blob)
        : given.replace(/^data:[^,]*?(;\s*base64)?,/i, 'data:text/javascript$1,')
      const [quoted, isLoaded] = [JSON.stringify(script), `postMessage(${JSON.stringify(script)})`]
      // Imported instead of joined with the rest, it keeps its lines and its "use strict". Chromium starts no modules
      // from a blob in a closed page, but from data it does.
      const start =
        options?.type === 'module'
          ? dataAddress(`import ${JSON.stringify(dataAddress(allow))}; import ${quoted}; ${isLoaded}`)
          : addressOf(`${allow} try { importScripts(${quoted}) } finally { ${isLoaded} }`)
      const worker: Worker = Reflect.construct(make, [start + fragment.join(''), options], newTarget)
      revokeObjectURL(start)
      // The first to hear of it, and the only one.
      EventTarget.prototype.addEventListener.call(worker, 'message', function loaded(event) {
        if ((event as MessageEvent).data !== script) return
        event.stopImmediatePropagation()
        worker.removeEventListener('message', loaded)
        revokeObjectURL(script)
      })
      return worker
    },
  })
  Worker.prototype.constructor = Worker
}
