import type { BrowserPage } from './browser-page.ts'

/** What others do at moments of a web page's life, so that the views themselves know neither history nor chat. */
export interface PageFollower {
  /** The page leaves for another document, or for another place in its own. */
  leaving?(page: BrowserPage, isSameDocument: boolean): void
  /** Another document has taken the place of the last one. */
  arrived?(page: BrowserPage, url: string): void
  titled?(page: BrowserPage, title: string): void
  loaded?(page: BrowserPage): void
  /** The Task has no page any more. */
  ended?(page: BrowserPage): void
}

const followers: PageFollower[] = []

export function followPages(follower: PageFollower): void {
  followers.push(follower)
}

export const pageMoments: Required<PageFollower> = {
  leaving: (page, isSameDocument) => {
    for (const follower of followers) follower.leaving?.(page, isSameDocument)
  },
  arrived: (page, url) => {
    for (const follower of followers) follower.arrived?.(page, url)
  },
  titled: (page, title) => {
    for (const follower of followers) follower.titled?.(page, title)
  },
  loaded: page => {
    for (const follower of followers) follower.loaded?.(page)
  },
  ended: page => {
    for (const follower of followers) follower.ended?.(page)
  },
}
