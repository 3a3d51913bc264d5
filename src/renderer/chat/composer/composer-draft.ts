import type { AgentDriverId } from '../../../shared/agent-drivers.ts'
import { type ReadableStore, ValueStore } from '../../base/value-store.ts'
import { appendChatTextReferences, splitChatTextReferences } from '../messages/chat-text-references.ts'
import type { FilePart } from '../messages/types.ts'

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

function joinDrafts(first: DraftContent, second: DraftContent): DraftContent {
  return {
    files: [...first.files, ...second.files],
    selections: [...first.selections, ...second.selections],
    skills: [...first.skills, ...second.skills],
    text: onNewLine(first.text, second.text),
  }
}

function onNewLine(text: string, added: string): string {
  return !added || text === '' || text.endsWith('\n') ? text + added : `${text}\n${added}`
}

/** An earlier prompt, shown in place of the draft. */
interface RecalledPrompt {
  readonly index: number
  readonly draft: DraftPrompt
  /** How many prompts had been sent when the draft was written. */
  readonly sentBefore: number
}

/** What was taken out of the draft to be sent. */
export interface TakenDraft {
  /** Somebody else keeps it now. */
  readonly letGo: () => void
  /** Puts it back, before what was written since, with its files as they are by then. */
  readonly putBack: (files?: readonly AttachedFile[]) => void
}

/** What is being written in one conversation, and the way back through what was sent before. */
export class ComposerDraft {
  readonly #content = new ValueStore(EMPTY)
  #recalled: RecalledPrompt | undefined
  /** Drafts that the user has left for an earlier prompt and not come back to. They are found like one. */
  readonly #left: { prompt: string; sentBefore: number }[] = []
  /** Taken to be sent, and still nowhere else: a page that goes meanwhile must not lose them. */
  #leaving: readonly DraftContent[] = []
  #lastNumber = 0

  constructor(kept?: KeptDraft) {
    if (!kept) return
    for (const { driverId, name } of kept.skills) this.pickSkill(name, driverId)
    this.addStoredFiles(kept.files)
    this.addPrompt(kept.prompt)
  }

  get content(): ReadableStore<DraftContent> {
    return this.#content
  }

  /** What the user writes, also while he looks at an earlier prompt. */
  get #written(): DraftContent {
    return { ...this.#content.get(), ...this.#recalled?.draft }
  }

  /** Undefined while there is nothing to keep. */
  toKeep(): KeptDraft | undefined {
    const { files, skills, ...written } = [...this.#leaving, this.#written].reduce(joinDrafts)
    const prompt = promptOf(written)
    const stored = files.flatMap(file => file.stored ?? [])
    const isEmpty = stored.length + skills.length === 0 && prompt.trim() === ''
    return isEmpty
      ? undefined
      : { files: stored, prompt, skills: skills.map(({ driverId, name }) => ({ driverId, name })) }
  }

  setText(text: string): void {
    this.#change({ text })
  }

  /** On a line of its own. */
  addText(added: string): void {
    if (added) this.setText(onNewLine(this.#content.get().text, added))
  }

  addSelection(text: string): void {
    const { selections } = this.#content.get()
    this.#change({ selections: [...selections, ...this.#selectionsOf([text])] })
  }

  removeSelection(id: string): void {
    this.#change({ selections: withoutId(this.#content.get().selections, id) })
  }

  /** The skill stands for what was typed to find it. */
  pickSkill(name: string, driverId: AgentDriverId): void {
    const skill = { driverId, id: this.#newId('skill-selection'), name }
    this.#change({ skills: [...this.#content.get().skills, skill], text: '' })
  }

  removeSkill(id: string): void {
    this.#change({ skills: withoutId(this.#content.get().skills, id) })
  }

  /** Another agent has other skills. */
  keepSkillsOf(driverId: AgentDriverId): void {
    const skills = this.#content.get().skills.filter(skill => skill.driverId === driverId)
    if (skills.length < this.#content.get().skills.length) this.#change({ skills })
  }

  /** Shows a file while it is being stored. One that can't be stored goes again, and the promise rejects. */
  async addFile(name: string, storing: Promise<FilePart>): Promise<void> {
    const id = this.#newId('attachment')
    this.#changeFiles([...this.#content.get().files, { id, name, storing }])
    try {
      const stored = await storing
      this.#changeFiles(this.#content.get().files.map(file => (file.id === id ? { ...file, stored } : file)))
    } catch (error) {
      this.removeFile(id)
      throw error
    }
  }

  addStoredFiles(files: readonly FilePart[]): void {
    const added = files.map(stored => ({ id: this.#newId('attachment'), name: stored.filename, stored }))
    this.#changeFiles([...this.#content.get().files, ...added])
  }

  removeFile(id: string): void {
    this.#changeFiles(withoutId(this.#content.get().files, id))
  }

  /** Adds a message that was written before. */
  addPrompt(prompt: string): void {
    const { selections, text } = splitChatTextReferences(prompt)
    this.addText(text)
    for (const selection of selections) this.addSelection(selection)
  }

  /** Empties the draft, because it is being sent. */
  take(): TakenDraft {
    const taken = this.#content.get()
    this.#leaving = [...this.#leaving, taken]
    this.#change(EMPTY)
    const leave = () => {
      this.#leaving = this.#leaving.filter(draft => draft !== taken)
    }
    return {
      letGo: () => {
        if (!this.#leaving.includes(taken)) return
        leave()
        this.#change({}, this.#recalled)
      },
      putBack: (files = taken.files) => {
        leave()
        const since = this.#written
        this.#recalled = undefined
        this.#change(joinDrafts({ ...taken, files }, since))
      },
    }
  }

  /** Shows the prompt before the one shown. `sent`: all of them, the oldest first. False: there is none. */
  showEarlier(sent: readonly string[]): boolean {
    const prompts = this.#promptsAmong(sent)
    if (prompts.length === 0) return false
    const { selections, text } = this.#content.get()
    const recalled = this.#recalled ?? {
      draft: { selections, text },
      index: prompts.length,
      sentBefore: sent.length,
    }
    const index = Math.max(0, Math.min(recalled.index, prompts.length) - 1)
    this.#recall(prompts, { ...recalled, index })
    return true
  }

  /** Shows the prompt after the one shown, and after the last one the draft again. */
  showLater(sent: readonly string[]): boolean {
    if (!this.#recalled) return false
    const { index } = this.#recalled
    const prompts = this.#promptsAmong(sent)
    if (index + 1 < prompts.length) this.#recall(prompts, { ...this.#recalled, index: index + 1 })
    else {
      const { selections, text } = this.#recalled.draft
      this.#recalled = undefined
      this.#change({ selections, text })
    }
    return true
  }

  get isRecalling(): boolean {
    return this.#recalled !== undefined
  }

  /** What was sent and what was left, in the order in which it was written. */
  #promptsAmong(sent: readonly string[]): readonly string[] {
    return this.#left.reduceRight(
      (prompts, { prompt, sentBefore }) => prompts.toSpliced(sentBefore, 0, prompt),
      [...sent],
    )
  }

  #recall(prompts: readonly string[], recalled: RecalledPrompt): void {
    const { selections, text } = splitChatTextReferences(prompts[recalled.index]!)
    this.#change({ text, selections: this.#selectionsOf(selections) }, recalled)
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
  #change(changes: Partial<DraftContent>, recalled?: RecalledPrompt): void {
    if (this.#recalled && !recalled) {
      const { draft, sentBefore } = this.#recalled
      const prompt = promptOf(draft)
      if (prompt.trim()) this.#left.push({ prompt, sentBefore })
    }
    this.#recalled = recalled
    this.#content.set({ ...this.#content.get(), ...changes })
  }
}

function withoutId<Item extends { id: string }>(items: readonly Item[], id: string): Item[] {
  return items.filter(item => item.id !== id)
}
