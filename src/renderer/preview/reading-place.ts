import { createContext, type RefObject, useContext, useLayoutEffect } from 'react'

/** Hears what scrolls, or shows, the file that is looked at. */
export const ReadingPlace = createContext<(place: HTMLElement | null) => void>(() => {})

/** The keys that scroll belong there. No letter is written in a file that is only looked at. */
export function useReadingPlace(place: RefObject<HTMLElement | null>): void {
  const tell = useContext(ReadingPlace)
  useLayoutEffect(() => {
    tell(place.current)
    return () => tell(null)
  }, [place, tell])
}
