/** The language of a code element, as highlighters and Markdown programs write it. */
export function codeElementLanguage(code: Element): string | undefined {
  const named = code.getAttribute('data-language')
  if (named) return named
  return [...code.classList].find(name => name.includes('language-'))?.replace('language-', '')
}

/** The code element that an element is or holds. */
export function findCodeElement(element: Element): Element | null {
  return element.tagName === 'CODE' ? element : element.querySelector('code')
}

/** A block's JSON as other programs receive it: a code block of a language of its own. */
export function codeElementOf(language: string, text: string): { dom: HTMLElement } {
  const pre = document.createElement('pre')
  const code = document.createElement('code')
  code.dataset.language = language
  code.textContent = text
  pre.append(code)
  return { dom: pre }
}
