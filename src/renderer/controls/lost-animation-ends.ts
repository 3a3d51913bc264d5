/** Longer than anything takes to go away. */
const PATIENCE_MS = 400

/**
 * What is closed stays on the page until its animation has ended. A browser that is short of time can finish one
 * without telling, and an invisible menu or dialog would then keep the page from the keyboard. This tells it once more.
 */
export function tellLostAnimationEnds(root: HTMLElement): () => void {
  const observer = new MutationObserver(changes => {
    for (const { target } of changes) {
      if (isClosed(target)) setTimeout(() => isClosed(target) && tellEnds(target), PATIENCE_MS)
    }
  })
  observer.observe(root, { attributeFilter: ['data-state'], subtree: true })
  return () => observer.disconnect()
}

function isClosed(node: Node): node is HTMLElement {
  return node instanceof HTMLElement && node.isConnected && node.dataset.state === 'closed'
}

function tellEnds(element: HTMLElement): void {
  for (const animation of element.getAnimations()) {
    if (animation.playState !== 'finished' || !('animationName' in animation)) continue
    const { animationName } = animation
    element.dispatchEvent(Object.assign(new Event('animationend', { bubbles: true }), { animationName }))
  }
}
