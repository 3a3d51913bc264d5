import { createHighlighter, createJavaScriptRegexEngine } from 'shiki'

const THEMES = { dark: 'github-dark', light: 'github-light' }

/** Starts with no grammar: each is loaded with the first code block of its language. */
export async function createCodeHighlighter() {
  const highlighter = await createHighlighter({
    engine: createJavaScriptRegexEngine({ forgiving: true }),
    langs: [],
    themes: Object.values(THEMES),
  })
  // The kit asks for one theme only. With both, code follows the application from light to dark.
  const codeToTokens: typeof highlighter.codeToTokens = (code, { lang }) =>
    highlighter.codeToTokens(code, {
      defaultColor: 'light-dark()',
      lang,
      themes: THEMES,
      tokenizeMaxLineLength: 5000,
      // The first lines of a language take long. Stopped in the middle of one, all that follow get wrong colours.
      tokenizeTimeLimit: 0,
    })
  return { ...highlighter, codeToTokens }
}
