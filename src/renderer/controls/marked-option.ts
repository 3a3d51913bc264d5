import { useEffect } from 'react'

/**
 * Names the row that Enter will take to who listens, while the field beside its list keeps the keyboard. It is the one
 * that is marked on the screen, whoever draws the list. The answered function ends that.
 */
export function tellMarkedOption(field: Element, list: Element): () => void {
  const tell = () => {
    const marked = list.querySelector('[role="option"][aria-selected="true"]')
    if (!marked?.id) field.removeAttribute('aria-activedescendant')
    else if (field.getAttribute('aria-activedescendant') !== marked.id)
      field.setAttribute('aria-activedescendant', marked.id)
  }
  const observer = new MutationObserver(tell)
  observer.observe(list, { attributeFilter: ['aria-selected'], childList: true, subtree: true })
  // Kits write there, too, and some the row of a moment ago.
  observer.observe(field, { attributeFilter: ['aria-activedescendant'] })
  field.setAttribute('aria-controls', list.id)
  tell()
  return () => {
    observer.disconnect()
    field.removeAttribute('aria-activedescendant')
    field.removeAttribute('aria-controls')
  }
}

type Find = () => Element | null | undefined

/** As above, for as long as the list is drawn. */
export function useMarkedOption(findField: Find, findList: Find, isOpen = true): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: both are there as long as the list is
  useEffect(() => {
    const [field, list] = [findField(), findList()]
    return isOpen && field && list ? tellMarkedOption(field, list) : undefined
  }, [isOpen])
}
