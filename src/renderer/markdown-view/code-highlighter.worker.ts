import { createHighlighter, createJavaScriptRegexEngine, type GrammarState } from 'shiki'
import { bundledLanguagesInfo } from 'shiki/langs'
import type { CodeLines, CodePart, HighlightReply, HighlightRequest } from './code-highlighter.ts'

const languageIds = new Map(
  bundledLanguagesInfo.flatMap(({ aliases = [], id }) => [id, ...aliases].map(name => [name, id])),
)

const highlighter = createHighlighter({
  engine: createJavaScriptRegexEngine({ forgiving: true }),
  langs: [],
  themes: ['github-light', 'github-dark'],
})

/** Code in a language that nobody knows comes back as plain text. */
async function highlight({ code, language, part }: HighlightRequest): Promise<CodeLines> {
  const { codeToTokens, loadLanguage } = await highlighter
  const id = languageIds.get(language.trim().toLowerCase())
  if (id) await loadLanguage(id as Parameters<typeof loadLanguage>[0])
  const read = (text: string, grammarState?: GrammarState): ReadCode => {
    const result = codeToTokens(text, {
      // Each theme comes as a variable, and the style sheet chooses.
      defaultColor: false,
      grammarState,
      lang: (id ?? 'text') as 'text',
      themes: { dark: 'github-dark', light: 'github-light' },
      tokenizeMaxLineLength: 5000,
      // The first lines of a language take long. Stopped in the middle of one, all that follow get wrong colours.
      tokenizeTimeLimit: 0,
    })
    return {
      end: result.grammarState,
      lines: result.tokens.map(line => line.map(({ content, htmlStyle }) => ({ content, style: htmlStyle }))),
      text,
    }
  }
  return part ? readPart(code, part, id ?? 'text', read) : read(code).lines
}

interface ReadCode {
  /** What is still open after it, such as a comment. */
  end: GrammarState | undefined
  lines: CodeLines
  text: string
}

const STRETCH_LINES = 50
const MAX_BLOCKS = 16

/** Code that is being written, stretch by stretch. The oldest first. */
const blocks = new Map<string, { language: string; stretches: ReadCode[] }>()

/** Reads from the first line that has changed, and no further than to the last that is asked for. */
function readPart(
  code: string,
  { block, from, to }: CodePart,
  language: string,
  read: (text: string, start?: GrammarState) => ReadCode,
): CodeLines {
  const lines = code.split('\n')
  const known = blocks.get(block)
  const stretches = known?.language === language ? known.stretches : []
  blocks.delete(block)
  blocks.set(block, { language, stretches })
  const [oldest] = blocks.keys()
  if (blocks.size > MAX_BLOCKS && oldest !== undefined) blocks.delete(oldest)
  const end = Math.min(to, lines.length)
  for (let index = 0; index * STRETCH_LINES < end; index++) {
    const text = lines.slice(index * STRETCH_LINES, (index + 1) * STRETCH_LINES).join('\n')
    if (stretches[index]?.text === text) continue
    stretches.length = index
    stretches.push(read(text, stretches[index - 1]?.end))
  }
  const first = Math.floor(from / STRETCH_LINES)
  return stretches
    .slice(first)
    .flatMap(stretch => stretch.lines)
    .slice(from - first * STRETCH_LINES, end - first * STRETCH_LINES)
}

addEventListener('message', async ({ data }: MessageEvent<HighlightRequest>) => {
  const { id } = data
  const reply: HighlightReply = await highlight(data).then(
    lines => ({ id, lines }),
    error => ({ error: String(error), id }),
  )
  postMessage(reply)
})
