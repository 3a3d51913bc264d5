import { toast } from '../controls/toast.tsx'

/** Whatever a longer text is pasted into, the page would stand still for minutes, with all that is open in it. */
const MAX_LENGTH = 10 * 1024 * 1024

/** Refuses such texts wherever they are pasted. The answered function ends it. */
export function refuseLongPastes(): () => void {
  const refuse = (event: ClipboardEvent) => {
    const isLong = (type: string) => (event.clipboardData?.getData(type).length ?? 0) > MAX_LENGTH
    if (!isLong('text/plain') && !isLong('text/html')) return
    event.preventDefault()
    event.stopImmediatePropagation()
    toast.error('This text is too long to paste. Save it as a file and add that instead.')
  }
  window.addEventListener('paste', refuse, true)
  return () => window.removeEventListener('paste', refuse, true)
}
