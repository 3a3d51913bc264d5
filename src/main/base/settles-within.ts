/** Whether the promise settles in time. The timer doesn't outlive the answer. */
export async function settlesWithin(promise: Promise<unknown>, milliseconds: number): Promise<boolean> {
  let timer: NodeJS.Timeout | undefined
  const expiry = new Promise<false>(resolve => {
    timer = setTimeout(resolve, milliseconds, false)
  })
  const settled = promise.then(
    () => true,
    () => true,
  )
  return Promise.race([settled, expiry]).finally(() => clearTimeout(timer))
}
