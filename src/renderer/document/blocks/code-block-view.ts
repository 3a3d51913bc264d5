import type { ViewMutationRecord } from 'prosemirror-view'
import { copyToClipboard } from '../../base/use-copy.ts'
import type { DocumentEditor } from '../document-schema.ts'
import { blockIcon } from './block-icons.ts'
import { blockPopoverOf, toggleBlockPopover } from './block-popover.ts'
import { CodeColours } from './code-colours.ts'
import { CODE_BLOCK_LANGUAGES } from './code-languages.ts'
import { CodePreview } from './code-preview.ts'
import { CODE_BLOCK_VIEW_MODES, type CodeBlockViewMode, codeStateOf } from './code-state.ts'
import { downloadDiagram, isPreviewable } from './code-tools.ts'
import { whenNear } from './near-view.ts'

const COPIED_MS = 1500
const MODE_LABELS: Record<CodeBlockViewMode, string> = {
  rendered: 'Rendered view',
  source: 'Source view',
  split: 'Source and preview view',
}

interface CodeBlock {
  id: string
  props: { language: string }
}

function button(className: string, label: string): HTMLButtonElement {
  const element = document.createElement('button')
  element.type = 'button'
  element.className = className
  element.title = label
  element.setAttribute('aria-label', label)
  return element
}

/** A block of code with its tools, and what it draws where its language is one of drawings. */
export class CodeBlockView {
  readonly dom = document.createDocumentFragment()
  readonly contentDOM = document.createElement('code')
  readonly #block: CodeBlock
  readonly #colours: CodeColours
  readonly #editor: DocumentEditor
  readonly #language: string
  readonly #pre = document.createElement('pre')
  readonly #preview: CodePreview | undefined
  readonly #stopWaiting: () => void = () => undefined
  readonly #toolbar = document.createElement('div')
  #copiedTimer: ReturnType<typeof setTimeout> | undefined
  #downloadButton: HTMLButtonElement | undefined
  #modeButton: HTMLButtonElement | undefined
  #modeGroup: HTMLElement | undefined
  #stopFollowingPopover = () => {}

  constructor(block: CodeBlock, editor: DocumentEditor, text: string) {
    this.#block = block
    this.#editor = editor
    this.#language = block.props.language || 'text'
    this.contentDOM.className = 'document-code'
    this.contentDOM.spellcheck = false
    this.#pre.append(this.contentDOM)
    this.#colours = new CodeColours(this.contentDOM, this.#language)
    const state = codeStateOf(editor)
    this.#toolbar.className = 'corvana-code-block-toolbar'
    this.#toolbar.contentEditable = 'false'
    if (state.pinned.has(block.id)) {
      this.#pin()
      this.#addTools()
    } else this.#stopWaiting = whenNear(this.#toolbar, () => this.#addTools())
    if (isPreviewable(this.#language)) {
      this.#preview = new CodePreview(this.contentDOM, this.#language, isDrawn => {
        if (this.#downloadButton) this.#downloadButton.disabled = !isDrawn
      })
    }
    this.dom.append(this.#toolbar, this.#pre)
    if (this.#preview) {
      const { element } = this.#preview
      element.addEventListener('dblclick', () => this.#enterSource())
      element.addEventListener('keydown', event => {
        if (event.key !== 'Enter' || this.#mode !== 'rendered') return
        event.preventDefault()
        event.stopPropagation()
        this.#enterSource()
      })
      this.dom.append(element)
      // Nobody could find an empty formula.
      if (!text.trim() && !state.modes.has(block.id)) state.modes.set(block.id, 'split')
      this.#show(this.#mode)
    }
    state.views.set(block.id, this)
  }

  get #mode(): CodeBlockViewMode {
    return codeStateOf(this.#editor).modes.get(this.#block.id) ?? 'rendered'
  }

  /** Somebody is about to write in it. */
  showSource(): void {
    if (this.#preview && this.#mode === 'rendered') this.#setMode('split')
  }

  ignoreMutation(mutation: ViewMutationRecord): boolean {
    return mutation.type !== 'selection' && !this.contentDOM.contains(mutation.target)
  }

  /** The tools and the drawing are no places for the cursor. */
  stopEvent({ target, type }: Event): boolean {
    return !/^drag|^drop/.test(type) && target instanceof Node && !this.#pre.contains(target)
  }

  destroy(): void {
    this.#colours.destroy()
    this.#preview?.destroy()
    this.#stopWaiting()
    this.#stopFollowingPopover()
    clearTimeout(this.#copiedTimer)
    const { id } = this.#block
    const { modes, pinned, views } = codeStateOf(this.#editor)
    if (views.get(id) === this) views.delete(id)
    queueMicrotask(() => {
      // A view that takes this one's place goes on with what was chosen.
      if (views.has(id)) return
      modes.delete(id)
      pinned.delete(id)
    })
  }

  #enterSource(): void {
    if (!this.#editor.isEditable || this.#mode !== 'rendered') return
    this.#setMode('split')
    this.#editor.setTextCursorPosition(this.#block.id, 'end')
    this.#editor.focus()
  }

  #setMode(mode: CodeBlockViewMode): void {
    codeStateOf(this.#editor).modes.set(this.#block.id, mode)
    this.#show(mode)
  }

  #show(mode: CodeBlockViewMode): void {
    const isRendered = mode === 'rendered'
    this.#pre.hidden = isRendered
    this.#colours.setHidden(isRendered)
    this.#preview?.setMode(mode, this.#editor.isEditable)
    this.#toolbar.dataset.mode = mode
    this.#markMode()
  }

  #markMode(): void {
    const mode = this.#mode
    if (this.#modeButton) {
      this.#modeButton.dataset.mode = mode
      this.#modeButton.replaceChildren(blockIcon(mode))
    }
    for (const choice of this.#modeGroup?.querySelectorAll('button') ?? []) {
      choice.ariaPressed = String(choice.dataset.mode === mode)
    }
  }

  /** The pointer comes and goes once before the tools hide again. */
  #pin(): void {
    this.#toolbar.dataset.pinned = 'true'
    requestAnimationFrame(() => {
      const content = this.#toolbar.parentElement
      content?.addEventListener('pointerenter', () => {
        const unpin = () => {
          codeStateOf(this.#editor).pinned.delete(this.#block.id)
          delete this.#toolbar.dataset.pinned
        }
        content.addEventListener('pointerleave', unpin, { once: true })
      })
    })
  }

  /** They are more elements than the rest of the block, and a document may have hundreds that nobody looks at. */
  #addTools(): void {
    const languageButton = this.#languageButton()
    this.#toolbar.append(languageButton)
    if (isPreviewable(this.#language)) this.#toolbar.append(this.#viewMenu())
    this.#toolbar.append(this.#copyButton())
    this.#markMode()
    const popover = blockPopoverOf(this.#editor)
    this.#stopFollowingPopover = popover.subscribe(() => {
      const open = popover.get()
      languageButton.ariaExpanded = String(open?.name === 'language' && open.blockId === this.#block.id)
    })
  }

  #languageButton(): HTMLButtonElement {
    const element = button('corvana-code-block-language-button', 'Code language')
    element.role = 'combobox'
    element.ariaExpanded = 'false'
    element.disabled = !this.#editor.isEditable
    const label = document.createElement('span')
    label.className = 'corvana-code-block-language-label'
    label.textContent = CODE_BLOCK_LANGUAGES[this.#language]?.name ?? this.#language
    element.append(label)
    element.addEventListener('click', () => {
      this.#expandModes(false)
      toggleBlockPopover(this.#editor, 'language', this.#block.id)
    })
    return element
  }

  #viewMenu(): HTMLElement {
    const menu = document.createElement('div')
    menu.className = 'corvana-code-block-render-view-menu'
    const opener = button('corvana-code-block-preview-button', 'Preview options')
    opener.ariaExpanded = 'false'
    opener.addEventListener('click', () => this.#expandModes(opener.ariaExpanded !== 'true'))
    const group = document.createElement('div')
    group.className = 'corvana-code-block-render-view-controls'
    group.role = 'group'
    group.ariaLabel = `${CODE_BLOCK_LANGUAGES[this.#language]?.name ?? this.#language} view modes`
    group.hidden = true
    for (const mode of CODE_BLOCK_VIEW_MODES) {
      const choice = button('corvana-code-block-render-view-button', MODE_LABELS[mode])
      choice.dataset.mode = mode
      choice.replaceChildren(blockIcon(mode))
      choice.addEventListener('click', () => {
        this.#setMode(mode)
        this.#expandModes(false)
      })
      group.append(choice)
    }
    menu.append(group, opener)
    this.#modeButton = opener
    this.#modeGroup = group
    if (this.#language === 'mermaid') {
      const download = button('corvana-code-block-download-button', 'Download Mermaid image')
      download.replaceChildren(blockIcon('download'))
      download.disabled = true
      download.addEventListener('click', () => void downloadDiagram(this.contentDOM.textContent ?? ''))
      this.#downloadButton = download
      menu.append(download)
    }
    return menu
  }

  #expandModes(isExpanded: boolean): void {
    if (!this.#modeGroup || !this.#modeButton) return
    this.#modeGroup.hidden = !isExpanded
    this.#modeButton.ariaExpanded = String(isExpanded)
    // The one that is chosen stands among the others then.
    this.#modeButton.replaceChildren(blockIcon(isExpanded ? 'close' : this.#mode))
  }

  #copyButton(): HTMLButtonElement {
    const element = button('corvana-code-block-copy-button', 'Copy code')
    const show = (isCopied: boolean) => {
      const label = isCopied ? 'Copied' : 'Copy code'
      element.replaceChildren(blockIcon(isCopied ? 'check' : 'copy'))
      element.title = label
      element.ariaLabel = label
      if (isCopied) element.dataset.copied = 'true'
      else delete element.dataset.copied
    }
    show(false)
    element.addEventListener('click', () => {
      copyToClipboard(this.contentDOM.textContent ?? '').then(
        () => {
          show(true)
          clearTimeout(this.#copiedTimer)
          this.#copiedTimer = setTimeout(() => show(false), COPIED_MS)
        },
        () => undefined, // The button doesn't say that it was copied.
      )
    })
    return element
  }
}
