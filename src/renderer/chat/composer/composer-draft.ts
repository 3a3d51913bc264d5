import type { AgentDriverId } from '../../../shared/agent-drivers.ts'
import { appendChatTextReferences, splitChatTextReferences } from '../chat-text-references.ts'
import type { FilePart } from '../types.ts'

export interface SelectedText {
  readonly id: string
  readonly text: string
}

export interface PickedSkill {
  readonly id: string
  readonly driverId: AgentDriverId
  readonly name: string
}

export interface AttachedFile {
  readonly id: string
  readonly name: string
  /** Absent while the file is being stored. */
  readonly stored?: FilePart
  readonly storing?: Promise<FilePart>
}

interface DraftPrompt {
  readonly text: string
  /** Texts that the user selected in the transcript. They travel at the end of the message. */
  readonly selections: readonly SelectedText[]
}

export interface DraftContent extends DraftPrompt {
  readonly files: readonly AttachedFile[]
  readonly skills: readonly PickedSkill[]
}

/** A draft as it is kept for later. */
export interface KeptDraft {
  readonly files: readonly FilePart[]
  readonly prompt: string
  readonly skills: readonly Pick<PickedSkill, 'driverId' | 'name'>[]
}

const EMPTY: DraftContent = { files: [], selections: [], skills: [], text: '' }

export function promptOf({ selections, text }: DraftPrompt): string {
  return appendChatTextReferences(
    text,
    selections.map(selection => selection.text),
  )
}

export function isEmptyDraft({ files, selections, skills, text }: DraftContent): boolean {
  return files.length + selections.length + skills.length === 0 && text.trim() === ''
}

/** What is being written in one conversation, and the way back through what was sent before. */
export class ComposerDraft {
  readonly #listeners = new Set<() => void>()
  #content = EMPTY
  /** Set while an earlier prompt is shown in place of the draft. */
  #recalled: { index: number; draft: DraftPrompt } | undefined
  /** Drafts that the user has left for an earlier prompt and not come back to. They are found like one. */
  readonly #left: string[] = []
  #lastNumber = 0

  constructor(kept?: KeptDraft) {
    if (!kept) return
    for (const { driverId, name } of kept.skills) this.pickSkill(name, driverId)
    this.addStoredFiles(kept.files)
    this.addPrompt(kept.prompt)
  }

  /** Undefined while there is nothing to keep. An earlier prompt that is only looked at isn't. */
  toKeep(): KeptDraft | undefined {
    const { files, skills } = this.#content
    const prompt = promptOf(this.#recalled?.draft ?? this.#content)
    const stored = files.flatMap(file => file.stored ?? [])
    const isEmpty = stored.length + skills.length === 0 && prompt.trim() === ''
    return isEmpty
      ? undefined
      : { files: stored, prompt, skills: skills.map(({ driverId, name }) => ({ driverId, name })) }
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  readonly getSnapshot = (): DraftContent => this.#content

  setText(text: string): void {
    this.#change({ text })
  }

  /** On a line of its own. */
  addText(added: string): void {
    if (!added) return
    const { text } = this.#content
    this.setText(text === '' || text.endsWith('\n') ? text + added : `${text}\n${added}`)
  }

  addSelection(text: string): void {
    const { selections } = this.#content
    this.#change({ selections: [...selections, ...this.#selectionsOf([text])] })
  }

  removeSelection(id: string): void {
    this.#change({ selections: withoutId(this.#content.selections, id) })
  }

  /** The skill stands for what was typed to find it. */
  pickSkill(name: string, driverId: AgentDriverId): void {
    const skill = { driverId, id: this.#newId('skill-selection'), name }
    this.#change({ skills: [...this.#content.skills, skill], text: '' })
  }

  removeSkill(id: string): void {
    this.#change({ skills: withoutId(this.#content.skills, id) })
  }

  /** Another agent has other skills. */
  keepSkillsOf(driverId: AgentDriverId): void {
    const skills = this.#content.skills.filter(skill => skill.driverId === driverId)
    if (skills.length < this.#content.skills.length) this.#change({ skills })
  }

  /** Shows a file while it is being stored. One that can't be stored goes again, and the promise rejects. */
  async addFile(name: string, storing: Promise<FilePart>): Promise<void> {
    const id = this.#newId('attachment')
    this.#changeFiles([...this.#content.files, { id, name, storing }])
    try {
      const stored = await storing
      this.#changeFiles(this.#content.files.map(file => (file.id === id ? { ...file, stored } : file)))
    } catch (error) {
      this.removeFile(id)
      throw error
    }
  }

  addStoredFiles(files: readonly FilePart[]): void {
    const added = files.map(stored => ({ id: this.#newId('attachment'), name: stored.filename, stored }))
    this.#changeFiles([...this.#content.files, ...added])
  }

  removeFile(id: string): void {
    this.#changeFiles(withoutId(this.#content.files, id))
  }

  /** Adds a message that was written before. */
  addPrompt(prompt: string): void {
    const { selections, text } = splitChatTextReferences(prompt)
    this.addText(text)
    for (const selection of selections) this.addSelection(selection)
  }

  /**
   * Empties the draft, because it is being sent. The answered function puts it back, before what was written since, with
   * its files as they are by then.
   */
  take(): (files?: readonly AttachedFile[]) => void {
    const taken = this.#content
    this.#change(EMPTY)
    return (files = taken.files) => {
      const since = this.#content
      this.#change({
        files: [...files, ...since.files],
        selections: [...taken.selections, ...since.selections],
        skills: [...taken.skills, ...since.skills],
        text: taken.text,
      })
      this.addText(since.text)
    }
  }

  /** Shows the prompt before the one shown. `sent`: all of them, the oldest first. False: there is none. */
  showEarlier(sent: readonly string[]): boolean {
    const prompts = [...sent, ...this.#left]
    if (prompts.length === 0) return false
    const { draft, index } = this.#recalled ?? { draft: this.#content, index: prompts.length }
    this.#recall(prompts, Math.max(0, Math.min(index, prompts.length) - 1), draft)
    return true
  }

  /** Shows the prompt after the one shown, and after the last one the draft again. */
  showLater(sent: readonly string[]): boolean {
    if (!this.#recalled) return false
    const { draft, index } = this.#recalled
    const prompts = [...sent, ...this.#left]
    if (index + 1 < prompts.length) this.#recall(prompts, index + 1, draft)
    else {
      this.#recalled = undefined
      this.#change({ selections: draft.selections, text: draft.text })
    }
    return true
  }

  get isRecalling(): boolean {
    return this.#recalled !== undefined
  }

  #recall(sent: readonly string[], index: number, draft: DraftPrompt): void {
    const { selections, text } = splitChatTextReferences(sent[index]!)
    this.#change({ text, selections: this.#selectionsOf(selections) }, { draft, index })
  }

  #selectionsOf(texts: readonly string[]): SelectedText[] {
    return texts.map(text => ({ id: this.#newId('selected-chat-text'), text }))
  }

  #newId(kind: string): string {
    this.#lastNumber += 1
    return `${kind}-${this.#lastNumber}`
  }

  /** A file is stored while the user does something else, such as looking through earlier prompts. */
  #changeFiles(files: readonly AttachedFile[]): void {
    this.#change({ files }, this.#recalled)
  }

  /** Whoever changes what is shown writes a draft from here on. */
  #change(changes: Partial<DraftContent>, recalled?: { index: number; draft: DraftPrompt }): void {
    const left = this.#recalled && !recalled ? promptOf(this.#recalled.draft) : ''
    if (left.trim()) this.#left.push(left)
    this.#recalled = recalled
    this.#content = { ...this.#content, ...changes }
    for (const listener of this.#listeners) listener()
  }
}

function withoutId<Item extends { id: string }>(items: readonly Item[], id: string): Item[] {
  return items.filter(item => item.id !== id)
}
