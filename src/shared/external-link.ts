/** Only these go to the system's handler; with any other scheme a web page could start a program. */
export function isExternalLink(url: string): boolean {
  return /^(?:https?|mailto|tel):/i.test(url)
}
