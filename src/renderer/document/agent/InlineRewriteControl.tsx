import { CheckIcon, RotateCcwIcon, SparklesIcon } from 'lucide-react'
import { closeHistory } from 'prosemirror-history'
import { useEffect, useRef, useState } from 'react'
import { onWindowEvent, sendWindowEvent } from '../../base/window-events.ts'
import { Button } from '../../controls/button.tsx'
import { cn } from '../../controls/cn.ts'
import { menuCheckItemClass, menuItemClass, menuLabelClass } from '../../controls/menu-look.ts'
import { Shimmer } from '../../controls/Shimmer.tsx'
import { Spinner } from '../../controls/spinner.tsx'
import { useOptionalWorkspaceChat } from '../../workspace/workspace-chat.tsx'
import { useDocumentEditor } from '../use-document-editor.ts'
import {
  captureRewriteTarget,
  type RewriteTarget,
  replaceText,
  resolveRewriteTarget,
} from './rewrite-target.ts'
import { offerSelectedText } from './selection-in-chat.ts'

const INLINE_REWRITE_SKILLS = [
  { label: 'Improve writing', prompt: '润色选中的文字，使表达更清晰、自然，同时保留原意。' },
  { label: 'Proofread', prompt: '校对选中的文字，修正语法、标点和措辞问题。' },
  { label: 'Explain', prompt: '解释选中的文字，说明它的含义、重点和可能的歧义。' },
  { label: 'Expand', prompt: '扩写选中的文字，补充必要的上下文和细节，同时保持原意与语气。' },
]

const INLINE_REWRITE_INSTRUCTION =
  '只返回可直接替换选中文字的内容。不要解释、标题、引号、Markdown 或代码块；不要调用工具。'

/** As wide as the formats above it, however long the text becomes. */
const CONTROL =
  'document-ai-rewrite-control flex w-0 min-w-full flex-col gap-2 border-border border-t p-2.5 text-sm'
/** A line of the menu beside selected words. */
export const selectionMenuRow = cn(menuItemClass, 'focus-ring-inset text-left text-xs hover:bg-accent')
/** Begins where the text beside the icon below does. */
const SKILL = cn(selectionMenuRow, menuCheckItemClass)
const ACTIONS = 'flex items-center gap-1.5'

interface RewriteRequest extends RewriteTarget {
  requestId: string
  prompt: string
  /** The latest text that came. */
  replacement?: string
}

type Status = { name: 'idle' | 'result' | 'streaming' } | { name: 'error' | 'thinking'; label: string }

/** Selected words, worded anew by the agent where they stand. The chat beside the page stays closed. */
export function InlineRewriteControl() {
  const editor = useDocumentEditor()
  const offerSelection = useOptionalWorkspaceChat(chat =>
    chat?.hasDock && chat.chatScope !== undefined ? chat.setDocumentSelectionContext : undefined,
  )
  const requestRef = useRef<RewriteRequest>(undefined)
  const [status, setStatus] = useState<Status>({ name: 'idle' })
  useEffect(
    () =>
      onWindowEvent('corvana:inline-rewrite-result', ({ errorText, phase, replacement, requestId }) => {
        const request = requestRef.current
        if (request?.requestId !== requestId) return
        if (phase === 'error') {
          return setStatus({ label: errorText || 'AI 改写未完成，请重试。', name: 'error' })
        }
        const text = replacement?.trim()
        if (!text) return
        requestRef.current = { ...request, replacement: text }
        // A new object each time, so that the longer text is drawn.
        setStatus({ name: phase })
      }),
    [],
  )
  if (!offerSelection) return null

  const start = (prompt: string, label: string) => {
    const target = captureRewriteTarget(editor.prosemirrorState)
    if (!target) {
      return setStatus({ label: '请选择同一段中的文字后再改写。', name: 'error' })
    }
    const requestId = crypto.randomUUID()
    requestRef.current = { ...target, prompt, requestId }
    setStatus({ label, name: 'thinking' })
    // An earlier message has taken it along.
    offerSelectedText(editor, offerSelection)
    sendWindowEvent('corvana:submit-chat', {
      inlineRewriteId: requestId,
      openChat: false,
      text: `${prompt}\n\n${INLINE_REWRITE_INSTRUCTION}`,
    })
  }
  const finish = () => {
    requestRef.current = undefined
    setStatus({ name: 'idle' })
  }
  const keep = () => {
    const request = requestRef.current
    if (!request?.replacement) return
    const range = resolveRewriteTarget(editor.prosemirrorState.doc, request)
    if (!range) {
      return setStatus({ label: '原文在改写期间发生变化，无法安全替换。', name: 'error' })
    }
    const { replacement } = request
    editor.transact(transaction => closeHistory(replaceText(transaction, range, replacement)))
    editor.focus()
    finish()
  }
  const startAgain = () => requestRef.current && start(requestRef.current.prompt, '正在重新改写')

  if (status.name === 'idle') {
    return (
      <>
        <section
          aria-label="Skills"
          className="document-selection-menu__skills flex flex-col border-border border-t p-1.5"
        >
          <h3 className={menuLabelClass}>Skills</h3>
          {INLINE_REWRITE_SKILLS.map(({ label, prompt }) => (
            <button key={label} className={SKILL} type="button" onClick={() => start(prompt, `正在${label}`)}>
              {label}
            </button>
          ))}
        </section>
        <div className="document-selection-menu__divider document-selection-menu__ask-ai-divider h-px bg-border" />
        <button
          className={`document-selection-menu__ask-ai m-1.5 ${selectionMenuRow}`}
          type="button"
          onClick={() => sendWindowEvent('corvana:open-chat')}
        >
          <SparklesIcon aria-hidden className="size-4" />
          Ask AI
        </button>
      </>
    )
  }

  const replacement = requestRef.current?.replacement
  const preview = replacement && (
    <p className="document-ai-rewrite-control__preview wrap-anywhere max-h-56 overflow-y-auto whitespace-pre-wrap">
      {replacement}
    </p>
  )
  if (status.name === 'result') {
    return (
      <div className={`${CONTROL} document-ai-rewrite-control--result`}>
        {preview}
        <div className={ACTIONS}>
          <Button className="document-ai-rewrite-control__keep" size="sm" onClick={keep}>
            <CheckIcon aria-hidden className="size-3.5" />
            保留
          </Button>
          <Button size="sm" variant="ghost" onClick={finish}>
            丢弃
          </Button>
          <div className="document-ai-rewrite-control__divider h-4 w-px bg-border" />
          <Button
            aria-label="重新生成改写"
            size="icon-sm"
            title="重新生成改写"
            variant="ghost"
            onClick={startAgain}
          >
            <RotateCcwIcon aria-hidden className="size-3.5" />
          </Button>
        </div>
      </div>
    )
  }
  if (status.name === 'error') {
    return (
      <div className={`${CONTROL} document-ai-rewrite-control--error`}>
        <p aria-live="polite">{status.label}</p>
        <div className={ACTIONS}>
          {requestRef.current && (
            <Button size="sm" variant="outline" onClick={startAgain}>
              重试
            </Button>
          )}
          <Button size="sm" variant="ghost" onClick={finish}>
            关闭
          </Button>
        </div>
      </div>
    )
  }
  return (
    <div className={`${CONTROL} document-ai-rewrite-control--pending`}>
      <div className="flex items-center gap-2">
        <Spinner className="document-ai-rewrite-control__spinner" />
        <Shimmer>{status.name === 'thinking' ? `${status.label}…` : '正在生成预览…'}</Shimmer>
      </div>
      {preview}
    </div>
  )
}
