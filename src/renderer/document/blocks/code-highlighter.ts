import { createHighlighter, createJavaScriptRegexEngine } from 'shiki'

/** Starts with no grammar: each is loaded with the first code block of its language. */
export function createCodeHighlighter() {
  return createHighlighter({
    engine: createJavaScriptRegexEngine({ forgiving: true }),
    langs: [],
    themes: ['github-light'],
  })
}
