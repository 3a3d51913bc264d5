import { createHighlighter, createJavaScriptRegexEngine } from 'shiki'
import { bundledLanguagesInfo } from 'shiki/langs'
import type { CodeLines, HighlightReply, HighlightRequest } from './code-highlighter.ts'

const languageIds = new Map(
  bundledLanguagesInfo.flatMap(({ aliases = [], id }) => [id, ...aliases].map(name => [name, id])),
)

const highlighter = createHighlighter({
  engine: createJavaScriptRegexEngine({ forgiving: true }),
  langs: [],
  themes: ['github-light', 'github-dark'],
})

/** Code in a language that nobody knows comes back as plain text. */
async function highlight({ code, language }: HighlightRequest): Promise<CodeLines> {
  const { codeToTokens, loadLanguage } = await highlighter
  const id = languageIds.get(language.trim().toLowerCase())
  if (id) await loadLanguage(id as Parameters<typeof loadLanguage>[0])
  const { tokens } = codeToTokens(code, {
    // Each theme comes as a variable, and the style sheet chooses.
    defaultColor: false,
    lang: (id ?? 'text') as 'text',
    themes: { dark: 'github-dark', light: 'github-light' },
    tokenizeMaxLineLength: 5000,
    // The first lines of a language take long. Stopped in the middle of one, all that follow get wrong colours.
    tokenizeTimeLimit: 0,
  })
  return tokens.map(line => line.map(({ content, htmlStyle }) => ({ content, style: htmlStyle })))
}

addEventListener('message', async ({ data }: MessageEvent<HighlightRequest>) => {
  const { id } = data
  const reply: HighlightReply = await highlight(data).then(
    lines => ({ id, lines }),
    error => ({ error: String(error), id }),
  )
  postMessage(reply)
})
