import type { WebContents } from './web-contents.ts'

/** Find in page by the page's own `find`, which marks a match but counts none, so the text is counted beside it. */
export class FindInPage {
  #lastRequest = 0
  #ordinal = 0
  #text = ''

  constructor(readonly page: WebContents) {}

  start(text: string, { forward = true, findNext = false } = {}): number {
    const requestId = ++this.#lastRequest
    if (!text) throw new Error('Must provide a non-empty search content')
    const find = (query: string, backwards: boolean, again: boolean) => {
      if (!again) window.getSelection()?.removeAllRanges()
      // biome-ignore lint/performance/useDomNodeTextContent: only what is seen can be found
      const plain = (document.body?.innerText ?? '').toLowerCase()
      const matches = plain.split(query.toLowerCase()).length - 1
      const search = window as unknown as { find(text: string, ...flags: boolean[]): boolean }
      if (matches > 0) search.find(query, false, backwards, true)
      return matches
    }
    // As on Electron, where "findNext" begins a new search.
    const isFollowUp = !findNext && text === this.#text
    this.#text = text
    const call = `(${find})(${JSON.stringify(text)}, ${!forward}, ${isFollowUp})`
    this.page.executeJavaScript(call).then(
      answer => {
        const matches = Number(answer)
        const step = !isFollowUp ? 0 : forward ? 1 : matches - 1
        this.#ordinal = matches === 0 ? 0 : isFollowUp ? ((this.#ordinal - 1 + step) % matches) + 1 : 1
        const result = { requestId, matches, activeMatchOrdinal: this.#ordinal, finalUpdate: true }
        this.page.emit('found-in-page', {}, result)
      },
      () => {},
    )
    return requestId
  }

  stop(): void {
    this.#ordinal = 0
    this.#text = ''
    this.page.executeJavaScript('window.getSelection()?.removeAllRanges()').catch(() => {})
  }
}
