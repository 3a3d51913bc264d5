/**
 * Checks and orders dotted version numbers with an optional prerelease tail. Both exported
 * functions use this pattern, so text that passes the check can be compared without an error.
 */
const VERSION = /^(?<numbers>\d+(?:\.\d+)*)(?:-(?<prerelease>[0-9A-Za-z.-]+))?$/

export function isUpdateVersion(text: string): boolean {
  return VERSION.test(text)
}

function parse(text: string): { numbers: number[]; prerelease: string | undefined } {
  const parts = VERSION.exec(text)?.groups
  if (!parts) throw new Error(`Unsupported version format: ${text}`)
  return { numbers: parts.numbers!.split('.').map(Number), prerelease: parts.prerelease }
}

/** Below zero when the first is older, above when it is newer. */
export function compareUpdateVersions(first: string, second: string): number {
  const [a, b] = [parse(first), parse(second)]
  for (let index = 0; index < Math.max(a.numbers.length, b.numbers.length); index += 1) {
    // A missing part counts as zero: 1.2 equals 1.2.0.
    const difference = (a.numbers[index] ?? 0) - (b.numbers[index] ?? 0)
    if (difference !== 0) return difference
  }
  if (a.prerelease === b.prerelease) return 0
  // A release follows its own prereleases: 1.2.0 is newer than 1.2.0-beta.
  if (a.prerelease === undefined) return 1
  if (b.prerelease === undefined) return -1
  return a.prerelease < b.prerelease ? -1 : 1
}
