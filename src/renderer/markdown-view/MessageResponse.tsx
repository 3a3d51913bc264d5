import { cjk } from '@streamdown/cjk'
import { Component, isValidElement, memo, type ReactElement, type ReactNode, useState } from 'react'
import remarkMath from 'remark-math'
import {
  type AnimateOptions,
  type Components,
  defaultRehypePlugins,
  defaultRemarkPlugins,
  parseMarkdownIntoBlocks,
  Streamdown,
  type StreamdownProps,
} from 'streamdown'
import { useWorkspace } from '../workspace/workspace-store.ts'
import { CodeBlock } from './CodeBlock.tsx'
import { DiagramBlock } from './DiagramBlock.tsx'
import { Formula } from './Formula.tsx'
import { setFormulasApart, withDollarFormulas } from './formula-marks.ts'
import { MarkdownImage } from './MarkdownImage.tsx'
import { MarkdownLink } from './MarkdownLink.tsx'
import { ResponseBlock } from './ResponseBlock.tsx'
import { AnswerTime, ReadingTime, readInTime } from './reading-time.ts'
import { readTags, sanitizeHtml, showUnknownElements } from './safe-html.ts'
import { TableBlock } from './TableBlock.tsx'
import {
  embedVisualizationReferences,
  keepAmountsWhole,
  rewriteFileLinks,
  splitPathLinksWithSpaces,
} from './tree-plugins.ts'
import { usePacedText } from './use-paced-text.ts'
import './chat-markdown.css'

/** Plain elements, dressed by the style sheet: the kit's own would each be a component. */
const PLAIN_ELEMENTS =
  'blockquote h1 h2 h3 h4 h5 h6 hr li ol p section strong sub sup tbody td th thead tr ul'.split(' ')

const COMPONENTS = {
  ...Object.fromEntries(PLAIN_ELEMENTS.map(name => [name, name])),
  a: MarkdownLink,
  code: InlineCode,
  img: MarkdownImage,
  input: ListCheckbox,
  pre: Preformatted,
  table: TableBlock,
} as Components

interface CodeProps {
  children?: ReactNode
  className?: string
}

const languageOf = ({ className = '' }: CodeProps) => /language-(\S+)/.exec(className)?.[1] ?? ''
const textOf = ({ children }: CodeProps) => (typeof children === 'string' ? children : '')

function InlineCode(props: CodeProps) {
  return languageOf(props) === 'math' ? <Formula source={textOf(props)} /> : <code>{props.children}</code>
}

/** The mark of a list's item that is to be done. */
function ListCheckbox({ checked = false }: { checked?: boolean }) {
  return (
    <input
      disabled
      aria-label={checked ? 'Done' : 'To do'}
      checked={checked}
      className="checkbox-in-text"
      type="checkbox"
    />
  )
}

function Preformatted({ children }: { children?: ReactNode }) {
  if (!isValidElement(children)) return <pre>{children}</pre>
  const { props } = children as ReactElement<CodeProps>
  const language = languageOf(props)
  if (language === 'math') return <Formula isDisplay source={textOf(props)} />
  const code = textOf(props).replace(/\n$/, '')
  return language === 'mermaid' ? (
    <DiagramBlock source={code} />
  ) : (
    <CodeBlock code={code} language={language} />
  )
}

const PLUGINS = { cjk }
const LINK_SAFETY = { enabled: false }
/** The kit takes “x <y” for the beginning of a tag, and would leave out all that follows. */
const REPAIRS = { htmlTags: false }

/** Before it draws a block, the kit compares the options of all plug-ins: those without any cost nothing. */
function withOptions([plugin, options]: [(options: object) => unknown, object]) {
  return function configured(this: unknown) {
    return plugin.call(this, options)
  }
}
const gfm = withOptions(defaultRemarkPlugins.gfm as Parameters<typeof withOptions>[0])
const math = withOptions([remarkMath, { singleDollarTextMath: false }])

/** The same list for all texts of a project, so that they share one parser. */
const remarkPluginsOf = rememberLast((workspacePath: string | undefined) => [
  gfm,
  math,
  readInTime,
  setFormulasApart,
  splitPathLinksWithSpaces,
  rewriteFileLinks(workspacePath),
  embedVisualizationReferences,
  keepAmountsWhole,
  showUnknownElements,
])

function rememberLast<Key, Value>(make: (key: Key) => Value): (key: Key) => Value {
  let last: { key: Key; value: Value } | undefined
  return key => {
    if (!last || last.key !== key) last = { key, value: make(key) }
    return last.value
  }
}

const REHYPE_PLUGINS = [sanitizeHtml, defaultRehypePlugins.undoubleClobberPrefix]
const REHYPE_PLUGINS_WITH_HTML = [readTags, ...REHYPE_PLUGINS]

/** Each word that fades in is an element of its own: in a long text they would be thousands. */
const MAX_FADING_LENGTH = 4000

const STREAMING_FADE_IN: AnimateOptions = {
  animation: 'corvanaStreamingFadeIn',
  duration: 180,
  easing: 'ease-out',
  sep: 'word',
  stagger: 0,
}

export interface MessageResponseProps {
  children: string
  /** Off for what people type: to them a tag is text. */
  hasHtml?: boolean
  isStreaming?: boolean
}

function PlainText({ text }: { text: string }) {
  return <p className="chat-markdown whitespace-pre-wrap">{text}</p>
}

/** Thousands of quotes or lists in each other, which a model that repeats itself writes, are too deep to be drawn. */
class PlainWhenTooDeep extends Component<{ children: ReactNode; text: string }, { isTooDeep: boolean }> {
  override state = { isTooDeep: false }

  static getDerivedStateFromError() {
    return { isTooDeep: true }
  }

  override render(): ReactNode {
    const { children, text } = this.props
    return this.state.isTooDeep ? <PlainText text={text} /> : children
  }
}

/** A Markdown text of the conversation. */
export const MessageResponse = memo(function MessageResponse({
  children,
  hasHtml = true,
  isStreaming = false,
}: MessageResponseProps) {
  const { isCalm, text } = usePacedText(children, isStreaming)
  const isGrowing = isStreaming || text !== children
  const workspacePath = useWorkspace(workspace => workspace?.rootPath)
  const [time] = useState(() => new ReadingTime())
  time.beginTurn()
  if (!time.isReadable('blocks', text, parseMarkdownIntoBlocks)) return <PlainText text={text} />
  return (
    <PlainWhenTooDeep text={text}>
      <AnswerTime value={time}>
        <Streamdown
          animated={isGrowing && isCalm && text.length < MAX_FADING_LENGTH ? STREAMING_FADE_IN : undefined}
          BlockComponent={ResponseBlock}
          className="chat-markdown"
          components={COMPONENTS}
          data-growing={isGrowing ? '' : undefined}
          data-typed={hasHtml ? undefined : ''}
          isAnimating={isGrowing}
          linkSafety={LINK_SAFETY}
          plugins={PLUGINS}
          remend={REPAIRS}
          rehypePlugins={
            (hasHtml ? REHYPE_PLUGINS_WITH_HTML : REHYPE_PLUGINS) as StreamdownProps['rehypePlugins']
          }
          remarkPlugins={remarkPluginsOf(workspacePath) as StreamdownProps['remarkPlugins']}
        >
          {withDollarFormulas(text)}
        </Streamdown>
      </AnswerTime>
    </PlainWhenTooDeep>
  )
})
