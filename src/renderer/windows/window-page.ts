import { useCallback, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { isTyped, playKey, takePassedKeys, writesOn } from '../base/early-keys.ts'

/** What the pages of the small windows over the main one have in common. */

/** Fills a window that is the dialog. It stands still: the window itself appears and goes. */
export const windowDialogClass =
  'm-0 w-full max-w-none rounded-xl border-foreground/20 shadow-none data-[state=closed]:animate-none data-[state=open]:animate-none'

/** The window is larger than what it shows, or has round corners: the rest lets the main window through. */
export function useTransparentPage(): void {
  useEffect(() => {
    for (const element of [document.documentElement, document.body, document.getElementById('app')]) {
      if (element) element.style.backgroundColor = 'transparent'
    }
  }, [])
}

/** What was typed while this window was opened, in the field that it opens with. */
export function useEarlyKeys(): void {
  useEffect(takePassedKeys, [])
}

/**
 * For a dialog that comes by itself. None of its buttons has the keyboard until its user turns to one: what he writes before
 * that, or before it is drawn, goes on in the page below.
 */
export function useWritingBelow(isUnasked = true): void {
  useEffect(() => {
    if (!isUnasked) return undefined
    const pass = (event: KeyboardEvent) => {
      if (event.target instanceof HTMLButtonElement || !writesOn(event)) return
      event.preventDefault()
      window.browser.passKeys([event.key])
    }
    window.addEventListener('keydown', pass)
    return () => window.removeEventListener('keydown', pass)
  }, [isUnasked])
}

/** For what closes this window: what is typed until it has gone is for the page below. It stays when that fails. */
export async function closing<Answer>(call: Promise<Answer>): Promise<Answer> {
  const typed: KeyboardEvent[] = []
  const keep = (event: KeyboardEvent) => {
    if (!isTyped(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    // The key that has closed it may still be held down.
    if (!event.repeat) typed.push(event)
  }
  window.addEventListener('keydown', keep, true)
  try {
    const answer = await call.finally(() => window.removeEventListener('keydown', keep, true))
    // The page below waits for them, also where there are none.
    window.browser.passKeys(typed.map(({ key }) => key))
    return answer
  } catch (error) {
    for (const key of typed) {
      playKey(key)
      // The page takes in what was written before the next key.
      await Promise.resolve()
    }
    throw error
  }
}

/** For calls whose failure leaves the window as it is: the user can close it or try again. */
export function unanswered(call: Promise<unknown>): void {
  call.catch(() => {})
}

interface TakenRequest<Request> {
  /** Another one for each request: what is drawn under it starts fresh, also when the same is asked again. */
  key: number
  request: Request
}

/** The request that this window shows: the one it was made for, then every one that is pushed to it. */
export function useWindowRequest<Request>(
  listen: (take: (request: Request | null) => void) => () => void,
  readHeld: () => Promise<Request | null>,
): TakenRequest<Request> | undefined {
  const [taken, setTaken] = useState<TakenRequest<Request>>()
  useEffect(() => {
    let isNewerKnown = false
    const take = (request: Request | null) => {
      isNewerKnown = true
      // The window shows in a moment, and what is typed then must not go to the field of the last request.
      flushSync(() =>
        setTaken(previous => (request === null ? undefined : { key: (previous?.key ?? 0) + 1, request })),
      )
    }
    const stopListening = listen(take)
    unanswered(readHeld().then(request => !isNewerKnown && take(request)))
    return () => {
      isNewerKnown = true
      stopListening()
    }
  }, [listen, readHeld])
  return taken
}

/**
 * Answers a ref for the element that fills the window. Its height is reported whenever it changes, so that the
 * main process can fit the window to it.
 */
export function useHeightReport(report: (height: number) => Promise<void>) {
  return useCallback(
    (element: HTMLElement | null) => {
      if (!element) return
      let lastHeight = 0
      const measure = () => {
        const height = Math.ceil(
          Math.max(element.offsetHeight, element.scrollHeight, element.getBoundingClientRect().height),
        )
        if (height <= 0 || height === lastHeight) return
        lastHeight = height
        unanswered(report(height))
      }
      // At once as well: while the window is hidden nothing is observed, and it should appear in its right size.
      measure()
      const observer = new ResizeObserver(measure)
      observer.observe(element)
      return () => observer.disconnect()
    },
    [report],
  )
}
