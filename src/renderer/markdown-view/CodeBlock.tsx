import { CheckIcon, CopyIcon } from 'lucide-react'
import { type ComponentProps, memo, useEffect, useRef, useState } from 'react'
import { useCopy } from '../base/use-copy.ts'
import { Button } from '../controls/button.tsx'
import { type CodeLines, type CodeToken, codeHighlighter } from './code-highlighter.ts'

/** Each coloured word is an element: tens of thousands of lines would hold the window up for seconds. */
const MAX_COLOURED_LINES = 3000

function isLong(code: string): boolean {
  let lines = 0
  for (let end = code.indexOf('\n'); end !== -1; end = code.indexOf('\n', end + 1)) {
    lines += 1
    if (lines > MAX_COLOURED_LINES) return true
  }
  return false
}

export interface CodeBlockProps {
  code: string
  language: string
  showLineNumbers?: boolean
}

export function CodeBlock({ code, language, showLineNumbers = false }: CodeBlockProps) {
  return (
    <figure className="chat-code" dir="ltr">
      <figcaption>
        <span className="truncate">{language || 'text'}</span>
        <CopyCodeButton code={code} />
      </figcaption>
      <pre>
        <code data-language={language || undefined} data-line-numbers={showLineNumbers || undefined}>
          {isLong(code) ? code : <HighlightedLines {...{ code, language, showLineNumbers }} />}
        </code>
      </pre>
    </figure>
  )
}

export function CopyCodeButton({ code }: { code: string }) {
  const { copy, isCopied } = useCopy()
  return (
    <Button
      aria-label={isCopied ? 'Copied' : 'Copy code'}
      size="icon-xs"
      title="Copy code"
      variant="ghost"
      onClick={() => copy(code)}
    >
      {isCopied ? <CheckIcon /> : <CopyIcon />}
    </Button>
  )
}

/**
 * While code streams in, its colours are always a little behind: lines that have theirs keep them, and the newest ones
 * are plain for a moment. Nothing waits for its colours to be shown.
 */
function HighlightedLines({ code, language, showLineNumbers }: Required<CodeBlockProps>) {
  const colours = useColours(code, language)
  const texts = code.split('\n')
  const Line = showLineNumbers ? NumberedLine : CodeLine
  return texts.map((text, index) => (
    <Line
      // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
      key={index}
      end={index === texts.length - 1 ? '' : '\n'}
      text={text}
      tokens={colours?.[index]}
    />
  ))
}

function NumberedLine(props: ComponentProps<typeof CodeLine>) {
  return (
    <span className="chat-code-line">
      <CodeLine {...props} />
    </span>
  )
}

/** Asks for one version of the code at a time, and next for the newest. */
function useColours(code: string, language: string): CodeLines | undefined {
  const [known, setKnown] = useState(() => ({ code, lines: codeHighlighter.known(code, language) }))
  const isAsking = useRef(false)
  useEffect(() => {
    const isCurrent = known.code === code && known.lines !== undefined
    if (isCurrent || isAsking.current || !language || !code) return
    isAsking.current = true
    void codeHighlighter.highlight(code, language).then(lines => {
      isAsking.current = false
      // Without colours the last ones stay; they are drawn only where they still fit.
      setKnown(last => ({ code, lines: lines ?? last.lines ?? [] }))
    })
  }, [code, known, language])
  return known.lines
}

const CodeLine = memo(function CodeLine({
  end,
  text,
  tokens,
}: {
  end: string
  text: string
  tokens: readonly CodeToken[] | undefined
}) {
  if (tokens?.map(({ content }) => content).join('') !== text) return text + end
  return (
    <>
      {tokens.map(({ content, style }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a token is its place
        <span key={index} style={style}>
          {content}
        </span>
      ))}
      {end}
    </>
  )
})
