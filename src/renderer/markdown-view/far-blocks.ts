import { type RefObject, useLayoutEffect, useRef } from 'react'

/** The end of an answer is always laid out: there a conversation opens and is written on. */
const NEAR_BLOCKS = 40

/**
 * Of a long answer only what is near the view is laid out. The blocks that may be left out are marked one by one: with a
 * selector that counts from the end, every new block would have all others styled anew.
 */
export function useFarBlocks(text: string): RefObject<HTMLDivElement | null> {
  const frame = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer text has more blocks
  useLayoutEffect(() => {
    const blocks = frame.current?.firstElementChild?.children ?? []
    for (let index = blocks.length - NEAR_BLOCKS; index-- > 0 && !blocks[index]!.hasAttribute('data-far'); ) {
      blocks[index]!.toggleAttribute('data-far', true)
    }
  }, [text])
  return frame
}
