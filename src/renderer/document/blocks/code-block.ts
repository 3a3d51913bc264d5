import { createBlockSpec, createCodeBlockSpec } from '@blocknote/core'
import { DOMParser } from 'prosemirror-model'
import { codeElementLanguage } from './code-element.ts'
import { CODE_BLOCK_LANGUAGES, DISPLAY_MATH_LANGUAGE } from './code-languages.ts'

const kitOptions = {
  createHighlighter: () => import('./code-highlighter.ts').then(module => module.createCodeHighlighter()),
  defaultLanguage: 'text',
  supportedLanguages: CODE_BLOCK_LANGUAGES,
}

export function createDocumentCodeBlockSpec() {
  // The kit keeps the first highlighter it was ever given for the whole page.
  const page = globalThis as Record<symbol, unknown>
  delete page[Symbol.for('blocknote.shikiParser')]
  delete page[Symbol.for('blocknote.shikiHighlighterPromise')]
  const kit = createCodeBlockSpec(kitOptions)
  return createBlockSpec(
    {
      type: 'codeBlock' as const,
      propSchema: { language: { default: 'text' }, displayMath: { default: false } },
      content: 'inline' as const,
    },
    {
      meta: kit.implementation.meta,
      parse: element => {
        const code = element.firstElementChild
        if (element.tagName !== 'PRE' || element.childElementCount !== 1 || code?.tagName !== 'CODE')
          return undefined
        const language = codeElementLanguage(code)
        const displayMath = language === DISPLAY_MATH_LANGUAGE || element.dataset.displayMath === 'true'
        return { displayMath, language: displayMath ? 'latex' : language }
      },
      parseContent: ({ el, schema }) => {
        const { content } = DOMParser.fromSchema(schema).parse(el.firstElementChild!, {
          preserveWhitespace: 'full',
          topNode: schema.nodes.codeBlock!.create(),
        })
        // Pages end the last line of a code, too.
        return content.lastChild?.text?.endsWith('\n') ? content.cut(0, content.size - 1) : content
      },
      render: (block, editor) => {
        const dom = document.createDocumentFragment()
        const pre = document.createElement('pre')
        const code = document.createElement('code')
        pre.append(code)
        dom.append(
          languageSelect(block.props.language, editor.isEditable, language => {
            editor.updateBlock(block.id, { type: 'codeBlock', props: { language, displayMath: false } })
          }),
          pre,
        )
        return { dom, contentDOM: code }
      },
      toExternalHTML: ({ props }) => {
        const pre = document.createElement('pre')
        const code = document.createElement('code')
        if (props.displayMath) pre.dataset.displayMath = 'true'
        if (props.language !== 'text') {
          code.className = `language-${props.language}`
          code.dataset.language = props.language
        }
        pre.append(code)
        return { dom: pre, contentDOM: code }
      },
    },
    kit.extensions,
  )()
}

function languageSelect(
  language: string,
  isEditable: boolean,
  onChange: (language: string) => void,
): HTMLElement {
  const wrapper = document.createElement('div')
  wrapper.contentEditable = 'false'
  const select = document.createElement('select')
  select.disabled = !isEditable
  select.setAttribute('aria-label', 'Code language')
  select.append(new Option(CODE_BLOCK_LANGUAGES[language]?.name ?? language, language))
  // 260 options for every code block would make long documents slow to open.
  const addLanguages = () => {
    if (select.options.length > 1) return
    for (const [id, { name }] of Object.entries(CODE_BLOCK_LANGUAGES)) {
      if (id !== language) select.append(new Option(name, id))
    }
  }
  select.addEventListener('pointerdown', addLanguages)
  select.addEventListener('focus', addLanguages)
  select.addEventListener('change', () => onChange(select.value))
  wrapper.append(select)
  return wrapper
}
