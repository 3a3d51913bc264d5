import { useRef } from 'react'

/** After this long without a letter the next one begins another name. */
const PAUSE_MS = 800

/** The row that typed letters mean: the next one after `from` whose name begins with them, or -1. */
export function findByName(rows: readonly { name: string }[], typed: string, from: number): number {
  // The same letter again and again goes from one name to the next.
  const isRepeated = [...typed].every(letter => letter === typed[0])
  const wanted = (isRepeated ? typed[0]! : typed).toLocaleLowerCase()
  const start = typed.length === 1 || isRepeated ? from + 1 : from
  for (let step = 0; step < rows.length; step++) {
    const index = (start + step) % rows.length
    if (rows[index]!.name.toLocaleLowerCase().startsWith(wanted)) return index
  }
  return -1
}

/**
 * Answers the row that a key leads to, -1 when there is none of that name, and nothing when it is no letter. `now` is when
 * the key was pressed: a busy page hears of it later.
 */
export function useNameSearch(rows: readonly { name: string }[]) {
  const typed = useRef({ at: Number.NEGATIVE_INFINITY, text: '' })
  return (key: string, from: number, now: number): number | undefined => {
    const before = now - typed.current.at < PAUSE_MS ? typed.current.text : ''
    const isLetter = [...key].length === 1
    // Whoever moves on with an arrow begins another name.
    if (!isLetter && key !== 'Shift') typed.current = { ...typed.current, text: '' }
    // A space that begins no name opens the row.
    if (!isLetter || (key === ' ' && before === '')) return undefined
    typed.current = { at: now, text: before + key }
    return findByName(rows, before + key, from)
  }
}
