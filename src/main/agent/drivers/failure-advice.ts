/** What the user can do about a failure that its service explains in words alone, which each of them has its own of. */
const ADVICE: readonly [RegExp, string][] = [
  [
    /prompt is too long|context (window|length)|maximum context|input is too long/i,
    'This conversation is too long for the model. Start a new conversation to continue.',
  ],
  [
    /(newer|latest) version of|needs an update|please (update|upgrade) |no longer supported/i,
    'This needs a newer version of the agent. Update it, then try again.',
  ],
  [
    /\b429\b|rate.?limit|too many requests/i,
    'Too many requests at the moment. Wait a little, then try again.',
  ],
  [
    /\b(503|529)\b|overloaded|at capacity/i,
    'The model is busy at the moment. Try again later, or choose another model.',
  ],
]

export function adviceForText(errorText: string): string | undefined {
  return ADVICE.find(([pattern]) => pattern.test(errorText))?.[1]
}
