import { appendChatTextReferences, splitChatTextReferences } from '../chat-text-references.ts'

export interface SelectedText {
  readonly id: string
  readonly text: string
}

export interface DraftContent {
  readonly text: string
  /** Texts that the user selected in the transcript. They travel at the end of the message. */
  readonly selections: readonly SelectedText[]
}

const EMPTY: DraftContent = { text: '', selections: [] }

export function promptOf({ selections, text }: DraftContent): string {
  return appendChatTextReferences(
    text,
    selections.map(selection => selection.text),
  )
}

export function isEmptyDraft({ selections, text }: DraftContent): boolean {
  return selections.length === 0 && text.trim() === ''
}

/** What is being written in one conversation, and the way back through what was sent before. */
export class ComposerDraft {
  readonly #listeners = new Set<() => void>()
  #content = EMPTY
  /** Set while an earlier prompt is shown in place of the draft. */
  #recalled: { index: number; draft: DraftContent } | undefined
  #selectionCount = 0

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  readonly getSnapshot = (): DraftContent => this.#content

  setText(text: string): void {
    this.#change({ ...this.#content, text })
  }

  /** On a line of its own. */
  addText(added: string): void {
    if (!added) return
    const { text } = this.#content
    this.setText(text === '' || text.endsWith('\n') ? text + added : `${text}\n${added}`)
  }

  addSelection(text: string): void {
    const { selections } = this.#content
    this.#change({ ...this.#content, selections: [...selections, ...this.#selectionsOf([text])] })
  }

  removeSelection(id: string): void {
    const selections = this.#content.selections.filter(selection => selection.id !== id)
    this.#change({ ...this.#content, selections })
  }

  /** Adds a message that was written before. */
  addPrompt(prompt: string): void {
    const { selections, text } = splitChatTextReferences(prompt)
    this.addText(text)
    for (const selection of selections) this.addSelection(selection)
  }

  /** Empties the draft, because it is being sent. The answered function puts it back, before what was written since. */
  take(): () => void {
    const taken = this.#content
    this.#change(EMPTY)
    return () => {
      const since = this.#content
      this.#change({ text: taken.text, selections: [...taken.selections, ...since.selections] })
      this.addText(since.text)
    }
  }

  /** Shows the prompt before the one shown. `sent`: all of them, the oldest first. False: there is none. */
  showEarlier(sent: readonly string[]): boolean {
    if (sent.length === 0) return false
    const { draft, index } = this.#recalled ?? { draft: this.#content, index: sent.length }
    this.#recall(sent, Math.max(0, Math.min(index, sent.length) - 1), draft)
    return true
  }

  /** Shows the prompt after the one shown, and after the last one the draft again. */
  showLater(sent: readonly string[]): boolean {
    if (!this.#recalled) return false
    const { draft, index } = this.#recalled
    if (index + 1 < sent.length) this.#recall(sent, index + 1, draft)
    else this.#change(draft)
    return true
  }

  get isRecalling(): boolean {
    return this.#recalled !== undefined
  }

  #recall(sent: readonly string[], index: number, draft: DraftContent): void {
    const { selections, text } = splitChatTextReferences(sent[index]!)
    this.#change({ text, selections: this.#selectionsOf(selections) })
    this.#recalled = { draft, index }
  }

  #selectionsOf(texts: readonly string[]): SelectedText[] {
    return texts.map(text => {
      this.#selectionCount += 1
      return { id: `selected-chat-text-${this.#selectionCount}`, text }
    })
  }

  /** Whoever changes what is shown writes a draft from here on. */
  #change(content: DraftContent): void {
    this.#recalled = undefined
    this.#content = content
    for (const listener of this.#listeners) listener()
  }
}
