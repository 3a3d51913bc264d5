/** What a failure says, for whoever has to read it; `fallback` where it says nothing or isn't an error at all. */
export function errorMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}
