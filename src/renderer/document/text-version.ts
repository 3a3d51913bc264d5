import { createExtension } from '@blocknote/core'
import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import { Step, StepMap, StepResult } from 'prosemirror-transform'
import type { DocumentEditor } from './document-schema.ts'

/** Notes in the history that the document was read from another text. It changes nothing that is shown. */
class TextVersionStep extends Step {
  readonly before: number
  readonly after: number

  constructor(before: number, after: number) {
    super()
    this.before = before
    this.after = after
  }

  override apply(document: Node): StepResult {
    return StepResult.ok(document)
  }

  override getMap(): StepMap {
    return StepMap.empty
  }

  override invert(): Step {
    return new TextVersionStep(this.after, this.before)
  }

  override map(): Step {
    return this
  }

  override toJSON() {
    return { after: this.after, before: this.before, stepType: 'textVersion' }
  }
}

const KEY = new PluginKey<number>('textVersion')

function versionAfter({ steps }: Transaction, before: number): number {
  return steps.findLast(step => step instanceof TextVersionStep)?.after ?? before
}

export const textVersion = createExtension(() => ({
  key: 'textVersion',
  prosemirrorPlugins: [new Plugin<number>({ key: KEY, state: { apply: versionAfter, init: () => 0 } })],
}))

/** Which text the document was read from. Undoing leads back to the old one along with its blocks. */
export function textVersionOf(editor: DocumentEditor): number {
  const before = KEY.getState(editor._tiptapEditor.state) ?? 0
  return editor.transact(transaction => versionAfter(transaction, before))
}

let lastVersion = 0

export function beginTextVersion(editor: DocumentEditor): number {
  const before = textVersionOf(editor)
  lastVersion += 1
  editor.transact(transaction => transaction.step(new TextVersionStep(before, lastVersion)))
  return lastVersion
}
