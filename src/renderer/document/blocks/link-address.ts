/**
 * Addresses that a link may hold. Documents link to project assets and to schemes that only the user's other programs
 * know, so all pass but those that would run as a script when clicked.
 */
export function isAllowedLinkAddress(address: string): boolean {
  // The page ignores control characters and blanks in front of and inside a scheme.
  return !/^(?:javascript|vbscript):/i.test(address.replace(/[\u0000-\u0020]/g, ''))
}
