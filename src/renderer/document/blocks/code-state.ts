/** What the code blocks of one document remember while their views come and go. Nothing of it is stored. */

export const CODE_BLOCK_VIEW_MODES = ['source', 'split', 'rendered'] as const
export type CodeBlockViewMode = (typeof CODE_BLOCK_VIEW_MODES)[number]

export interface ShownCodeBlock {
  showSource: () => void
}

interface CodeState {
  modes: Map<string, CodeBlockViewMode>
  /** Their tools stay until the pointer has been there. */
  pinned: Set<string>
  views: Map<string, ShownCodeBlock>
}

const states = new WeakMap<object, CodeState>()

export function codeStateOf(editor: object): CodeState {
  let state = states.get(editor)
  if (!state) {
    state = { modes: new Map(), pinned: new Set(), views: new Map() }
    states.set(editor, state)
  }
  return state
}
