import { useLayoutEffect, useRef } from 'react'
import type { StickToBottomInstance } from 'use-stick-to-bottom'

const BOTTOM_TOLERANCE_PX = 8
/** Pictures, formulas and older messages may still move a conversation that has just been shown. */
const HOLD_MS = 400

export function distanceToBottom({ clientHeight, scrollHeight, scrollTop }: Element): number {
  return scrollHeight - clientHeight - scrollTop
}

/**
 * Every conversation comes back where it was left, unless it was left at its end or is being written. Its end stays in
 * sight, too, when the message box under it grows.
 */
export function useScrollMemory(
  conversationId: string,
  isStreaming: boolean,
  { scrollRef, scrollToBottom, state, stopScroll }: StickToBottomInstance,
): void {
  const positions = useRef(new Map<string, number>())
  const streaming = useRef(isStreaming)
  streaming.current = isStreaming

  useLayoutEffect(() => {
    const container = scrollRef.current
    if (!container) return
    const saved = positions.current
    let release: (() => void) | undefined
    const restore = () => {
      release?.()
      const position = streaming.current ? undefined : saved.get(conversationId)
      if (position === undefined) void scrollToBottom('instant')
      else release = holdPosition(container, position, stopScroll)
    }
    let last = container.scrollTop
    const remember = () => {
      const { clientHeight, scrollTop } = container
      if (clientHeight === 0) return
      // What follows the agent is a little behind its end, too, but goes only down.
      const isLeft = scrollTop < last || saved.has(conversationId)
      last = scrollTop
      if (distanceToBottom(container) <= BOTTOM_TOLERANCE_PX) saved.delete(conversationId)
      else if (isLeft) saved.set(conversationId, scrollTop)
    }
    let wasHidden = container.clientHeight === 0
    const watcher = new ResizeObserver(() => {
      const isHidden = container.clientHeight === 0
      if (wasHidden && !isHidden) restore()
      else if (state.isAtBottom) void scrollToBottom('instant')
      wasHidden = isHidden
    })
    restore()
    watcher.observe(container)
    container.addEventListener('scroll', remember, { passive: true })
    return () => {
      release?.()
      watcher.disconnect()
      container.removeEventListener('scroll', remember)
    }
  }, [conversationId, scrollRef, scrollToBottom, state, stopScroll])
}

/** Until the user scrolls himself. */
function holdPosition(container: HTMLElement, position: number, stopScroll: () => void): () => void {
  const held = new AbortController()
  const place = () => {
    stopScroll()
    container.scrollTop = position
  }
  place()
  let end = 0
  const hold = (now: number) => {
    if (held.signal.aborted) return
    end ||= now + HOLD_MS
    if (now > end) return held.abort()
    place()
    requestAnimationFrame(hold)
  }
  requestAnimationFrame(hold)
  for (const type of ['wheel', 'touchstart', 'keydown']) {
    container.addEventListener(type, () => held.abort(), { passive: true, signal: held.signal })
  }
  return () => held.abort()
}
