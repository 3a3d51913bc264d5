import { useEffect, useLayoutEffect, useRef } from 'react'
import { type Editor, tlmenus, useValue } from 'tldraw'
import { copyOfPaste } from '../base/early-keys.ts'

/**
 * The kit listens to the keys of the whole page as long as it takes itself for focused. Here it is exactly while the
 * keyboard is in the canvas: Delete on a row of the sidebar must not delete what is selected in the drawing.
 */
export function followKeyboardFocus(editor: Editor): () => void {
  const container = editor.getContainer()
  // The kit asks nothing else before a digit presses a button of the toolbar, also that of a canvas which nobody sees.
  const areEnabled = editor.user.getAreKeyboardShortcutsEnabled.bind(editor.user)
  editor.user.getAreKeyboardShortcutsEnabled = () => editor.getIsFocused() && areEnabled()
  const follow = () => {
    const focused = document.activeElement
    if (container.contains(focused)) editor.focus({ focusContainer: false })
    // Where nobody has the keyboard, it stays with whoever had it last.
    else if (focused && focused !== document.body) leave(editor)
  }
  // Whoever presses a button of a bar, or drops a picture, goes on here: one undo takes that back, and no word elsewhere.
  const begin = () => {
    if (!container.contains(document.activeElement)) container.focus({ preventScroll: true })
  }
  document.addEventListener('focusin', follow)
  container.addEventListener('pointerdown', begin, true)
  container.addEventListener('drop', begin, true)
  follow()
  return () => {
    document.removeEventListener('focusin', follow)
    container.removeEventListener('pointerdown', begin, true)
    container.removeEventListener('drop', begin, true)
  }
}

function leave(editor: Editor): void {
  // The cells that are selected in a table go along with what is asked in the chat, so it stays in use.
  if (editor.getEditingShape()?.type === 'multi-table') {
    editor.updateInstanceState({ isFocused: false })
    return
  }
  // The kit ends what is being written in a shape, and would take the keyboard for the canvas with that. A menu that has just
  // been opened closes when it loses it, even for a moment.
  const container: { focus?: () => void } = editor.getContainer()
  container.focus = () => {}
  editor.blur({ blurContainer: false })
  delete container.focus
}

/**
 * The kit takes a key for held down until it hears that it has come up, and ignores Escape as long. It doesn't hear that of
 * the Escape that has ended a text, which is gone by then: the next press counts all the same.
 */
export function hearEachPress(editor: Editor): () => void {
  const container = editor.getContainer()
  const press = ({ code, repeat }: KeyboardEvent) => {
    if (!repeat) editor.inputs.keys.delete(code)
  }
  container.addEventListener('keydown', press, true)
  return () => container.removeEventListener('keydown', press, true)
}

/**
 * A press beside a menu closes it. By itself the kit takes it off the page before the menu has heard of that press, and what
 * lasts until its end never goes: no Escape would reach the canvas any more.
 */
export function letMenusEnd(editor: Editor): void {
  editor.menus.clearOpenMenus = () => {
    const open = editor.menus.getOpenMenus()
    setTimeout(() => {
      for (const id of open) tlmenus.deleteOpenMenu(id)
    })
  }
}

/** The kit hears keys and pastes a moment after it has got the keyboard. Those that come before wait for it. */
export function useEarlyToolKeys(editor: Editor | undefined): void {
  const isFocused = useValue('is focused', () => editor?.getIsFocused() ?? false, [editor])
  /** Undefined while the kit hears them itself. */
  const early = useRef<Event[] | undefined>([])
  useLayoutEffect(() => {
    const container = editor?.getContainer()
    if (!container) return
    const hold = (event: ClipboardEvent | KeyboardEvent) => {
      if (!early.current || event.target !== container) return
      event.preventDefault()
      event.stopImmediatePropagation()
      early.current.push(
        event instanceof KeyboardEvent ? new KeyboardEvent('keydown', event) : copyOfPaste(event),
      )
    }
    container.addEventListener('keydown', hold, true)
    container.addEventListener('paste', hold, true)
    return () => {
      container.removeEventListener('keydown', hold, true)
      container.removeEventListener('paste', hold, true)
    }
  }, [editor])
  // The kit's own effects have run by then: it is drawn further in.
  useEffect(() => {
    if (!editor || !isFocused) return
    const keys = early.current ?? []
    early.current = undefined
    for (const key of keys) editor.getContainer().dispatchEvent(key)
    return () => {
      early.current = []
    }
  }, [editor, isFocused])
}

/** The wheel moves what lies under the pointer, also while somebody writes in the chat beside it. */
export function followWheel(editor: Editor): () => void {
  const container = editor.getContainer()
  const move = (event: WheelEvent) => {
    const { target } = event
    if (editor.getIsFocused() || !(target instanceof Element) || !target.closest('.tl-canvas')) return
    const copy = new WheelEvent(event.type, event)
    // The kit looks whether it is focused when the event comes, and at nothing else.
    editor.updateInstanceState({ isFocused: true })
    target.dispatchEvent(copy)
    editor.updateInstanceState({ isFocused: false })
    // Else something that lies there has kept it from the canvas, and is scrolled.
    if (!copy.defaultPrevented) return
    event.preventDefault()
    event.stopPropagation()
  }
  container.addEventListener('wheel', move, { capture: true, passive: false })
  return () => container.removeEventListener('wheel', move, { capture: true })
}
