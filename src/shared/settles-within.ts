// Both the page and Node have them; this folder's types know neither.
declare function setTimeout(callback: () => void, milliseconds: number): unknown
declare function clearTimeout(timer: unknown): void

/** Whether the promise settles in time. The timer doesn't outlive the answer. */
export async function settlesWithin(promise: Promise<unknown>, milliseconds: number): Promise<boolean> {
  let timer: unknown
  const expiry = new Promise<false>(resolve => {
    timer = setTimeout(() => resolve(false), milliseconds)
  })
  const settled = promise.then(
    () => true,
    () => true,
  )
  return Promise.race([settled, expiry]).finally(() => clearTimeout(timer))
}
