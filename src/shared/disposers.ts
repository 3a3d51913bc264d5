/** Ends a subscription, a timer or whatever else its maker has to end. */
export type Disposer = () => unknown

/** Ends all of them, even when some throw. What went wrong is thrown after the last one. */
export function disposeAll(disposers: Iterable<Disposer>): void {
  const errors: unknown[] = []
  for (const dispose of disposers) {
    try {
      dispose()
    } catch (error) {
      errors.push(error)
    }
  }
  if (errors.length === 1) throw errors[0]
  if (errors.length > 1) throw new AggregateError(errors, 'Several subscriptions failed to end.')
}
