import { useEffect, useEffectEvent } from 'react'
import { useStoreValue, ValueStore } from '../../base/value-store.ts'
import { ACTIVE_BLOCK_DELETED } from '../active-block.ts'
import { useDocumentEditor } from '../use-document-editor.ts'

/** What the menus of one document know of each other, so that they don't stand in each other's way. */
export interface DocumentMenuState {
  blockMenuOpen: boolean
  /** The pointer holds the handle of a block: the words that are selected get their menu only if it does nothing. */
  handlePressed: boolean
  selectionMenuOpen: boolean
  tableHandleMenuOpen: boolean
}

const CLOSED: DocumentMenuState = {
  blockMenuOpen: false,
  handlePressed: false,
  selectionMenuOpen: false,
  tableHandleMenuOpen: false,
}

const states = new WeakMap<object, ValueStore<DocumentMenuState>>()

export function menuStateOf(editor: object): ValueStore<DocumentMenuState> {
  let state = states.get(editor)
  if (!state) {
    state = new ValueStore(CLOSED)
    states.set(editor, state)
  }
  return state
}

export function changeMenuState(editor: object, change: Partial<DocumentMenuState>): void {
  const store = menuStateOf(editor)
  const before = store.get()
  const names = Object.keys(change) as (keyof DocumentMenuState)[]
  if (names.some(name => before[name] !== change[name])) store.set({ ...before, ...change })
}

export function useDocumentMenuState(): DocumentMenuState {
  return useStoreValue(menuStateOf(useDocumentEditor()))
}

/**
 * For a handle that opens its menu with a click: the menu's own part would open it with the press. The browser mustn't
 * hear of that, or it would let nothing be dragged.
 */
export function openWithClick(press: React.PointerEvent): void {
  Object.assign(press, { defaultPrevented: true })
}

/** Whether a menu was asked for with the key for it: it is no button's doing, where a press with Ctrl is one. */
export const isByMenuKey = ({ button, ctrlKey, pointerType }: Partial<PointerEvent>): boolean =>
  button !== 2 && !ctrlKey && pointerType !== 'touch' && pointerType !== 'pen'

/** The block whose menu is open may go, be it by a command of that menu. */
export function useActiveBlockDeleted(act: () => void): void {
  const editor = useDocumentEditor()
  const tell = useEffectEvent(act)
  useEffect(() => {
    const listen = () => tell()
    const portal = editor.portalElement
    portal?.addEventListener(ACTIVE_BLOCK_DELETED, listen)
    return () => portal?.removeEventListener(ACTIVE_BLOCK_DELETED, listen)
  }, [editor])
}
