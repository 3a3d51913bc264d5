import { createCheckListItemBlockSpec, createToggleListItemBlockSpec } from '@blocknote/core'
import { blockElement } from '../headings/scroll-to-block.ts'

let named = 0

/** The kit's boxes and arrows have no names: each is called by the words beside it, if there are some. */
function nameByWords(item: HTMLElement, selector: string, kind: string): HTMLElement | null {
  const control = item.querySelector<HTMLElement>(selector)
  const words = item.querySelector('.bn-inline-content')
  if (!control || !words) return null
  words.id = `words-of-item-${++named}`
  control.setAttribute('aria-labelledby', words.id)
  control.ariaLabel = kind
  return control
}

export function createCheckListItemSpec() {
  const kit = createCheckListItemBlockSpec()
  const { render } = kit.implementation
  kit.implementation.render = function (block, editor) {
    const view = render.call(this, block, editor)
    const box = nameByWords(view.dom as HTMLElement, 'input', 'To-do')
    let isPressedByKey = false
    box?.addEventListener('click', ({ detail }) => {
      isPressedByKey = detail === 0
    })
    // The item has been drawn anew by then. Who goes through the boxes by keyboard is still at this one.
    box?.addEventListener('change', () => {
      const text = editor.domElement
      if (isPressedByKey && text) blockElement(text, block.id)?.querySelector('input')?.focus()
    })
    return view
  }
  return kit
}

export function createToggleListItemSpec() {
  const kit = createToggleListItemBlockSpec()
  const { render } = kit.implementation
  kit.implementation.render = function (block, editor) {
    const view = render.call(this, block, editor)
    const { ignoreMutation } = view
    const arrow = nameByWords(view.dom as HTMLElement, '.bn-toggle-button', 'Toggle')
    const wrapper = arrow?.parentElement
    if (!arrow || !wrapper) return view
    const tell = () => {
      arrow.ariaExpanded = wrapper.dataset.showChildren ?? 'false'
    }
    tell()
    // The kit also unfolds an item by itself, when it gets its first line.
    new MutationObserver(tell).observe(wrapper, { attributeFilter: ['data-show-children'] })
    return {
      ...view,
      ignoreMutation: mutation => mutation.target === arrow || (ignoreMutation?.(mutation) ?? false),
    }
  }
  return kit
}
