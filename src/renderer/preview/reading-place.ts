import { createContext, type RefObject, useContext, useLayoutEffect } from 'react'

/**
 * The `ref` of what scrolls, or shows, the file that is looked at: the keys that scroll belong there. No letter is written
 * in such a file.
 */
export const ReadingPlace = createContext<(place: HTMLElement | null) => void>(() => {})

/** For a place that has a `ref` of its own. */
export function useReadingPlace(place: RefObject<HTMLElement | null>): void {
  const tell = useContext(ReadingPlace)
  useLayoutEffect(() => {
    tell(place.current)
    return () => tell(null)
  }, [place, tell])
}
