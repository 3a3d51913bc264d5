/** For work that nobody waits for: its failure goes to the log under the given text. */
export function logFailure(failure: string, work: Promise<unknown>): void {
  work.catch(error => console.warn(failure, error))
}
