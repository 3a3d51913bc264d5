declare function setTimeout(callback: (value?: unknown) => void, milliseconds: number): unknown

const RETRY_DELAY_MS = 5000

/** A second try a moment later. Null when both brought nothing, or nobody wants it any more. */
export async function retryOnce<Result>(
  attempt: () => Promise<Result | null>,
  isWanted: () => boolean = () => true,
): Promise<Result | null> {
  for (const delay of [0, RETRY_DELAY_MS]) {
    if (delay > 0) await new Promise(resolve => setTimeout(resolve, delay))
    if (!isWanted()) return null
    const result = await attempt().catch(() => null)
    if (!isWanted()) return null
    if (result !== null) return result
  }
  return null
}
