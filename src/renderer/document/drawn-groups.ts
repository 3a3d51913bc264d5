import { PRINT_HYDRATE, scrollContainerOf } from './blocks/near-view.ts'

/** So many blocks are laid out and painted together, or not at all. */
const GROUP_SIZE = 50
/** From here on a group is divided. */
const MAX_GROUP_SIZE = 2 * GROUP_SIZE
const LINE_HEIGHT = 32
/** So much above and below what is seen is near, in heights of what scrolls. */
const NEAR = '200% 0px'

interface DrawnGroup {
  blocks: ChildNode[]
  slot: HTMLSlotElement
}

/** The browser keeps room for a group that it leaves out, also where a folded heading hides all that is in it. */
function showUnlessFolded({ blocks, slot }: DrawnGroup): void {
  const isFolded = blocks.every(block =>
    (block as Element).classList.contains('bn-heading-section-collapsed'),
  )
  slot.style.setProperty('display', isFolded ? 'none' : '', 'important')
}

/**
 * Shows the blocks of a long document in groups, of which the browser leaves out those that are far from the view. The
 * elements stay as the editor has made them, one beside the other: the groups stand in a shadow tree, which only says how
 * they are drawn.
 */
export class DrawnGroups {
  readonly element: HTMLElement
  readonly #changes: MutationObserver
  readonly #folds: MutationObserver
  readonly #groupOf = new Map<Node, DrawnGroup>()
  readonly #near: IntersectionObserver
  readonly #printing = new AbortController()
  readonly #root: ShadowRoot

  /** `near` is told which blocks are about to be seen. */
  constructor(element: HTMLElement, near: (blocks: Iterable<Element>) => void) {
    this.element = element
    const scroller = scrollContainerOf(element)
    scroller?.addEventListener(PRINT_HYDRATE, () => near(element.children), {
      signal: this.#printing.signal,
    })
    this.#near = new IntersectionObserver(
      entries => {
        const slots = entries.filter(entry => entry.isIntersecting).map(entry => entry.target)
        near(slots.flatMap(slot => (slot as HTMLSlotElement).assignedElements()))
      },
      { root: scroller, rootMargin: NEAR },
    )
    // Closed, so that the editor's way up from a block leads to this element as ever.
    this.#root = element.attachShadow({ mode: 'closed', slotAssignment: 'manual' })
    this.#changes = new MutationObserver(records => this.#follow(records))
    this.#changes.observe(element, { childList: true })
    this.#folds = new MutationObserver(records => {
      const groups = new Set(records.map(({ target }) => this.#groupOf.get(target)))
      for (const group of groups) if (group) showUnlessFolded(group)
    })
    this.#folds.observe(element, { attributeFilter: ['class'], subtree: true })
    const all = this.#add(null)
    all.blocks = [...element.childNodes]
    this.#show(all)
  }

  /** What was added is drawn from now on. By itself the browser would tell of it a moment later. */
  follow(): void {
    this.#follow(this.#changes.takeRecords())
  }

  /**
   * A cursor can be placed in this block at once. Where nothing is drawn yet, the browser would look through the whole
   * document for a place that it can take.
   */
  prepare(block: Node | null): void {
    const group = block && this.#groupOf.get(block)
    if (!group || (block as Element).checkVisibility({ contentVisibilityAuto: true })) return
    const { style } = group.slot
    style.contentVisibility = 'visible'
    // From then on the cursor keeps it drawn.
    requestAnimationFrame(() => style.removeProperty('content-visibility'))
  }

  stop(): void {
    this.#changes.disconnect()
    this.#folds.disconnect()
    this.#near.disconnect()
    this.#printing.abort()
  }

  /** Does with the groups, one after the other, what was done with the elements. */
  #follow(records: readonly MutationRecord[]): void {
    const changed = new Map<DrawnGroup, ChildNode | undefined>()
    for (const { addedNodes, nextSibling, previousSibling, removedNodes } of records) {
      for (const block of removedNodes as NodeListOf<ChildNode>) {
        const group = this.#groupOf.get(block)!
        group.blocks.splice(group.blocks.lastIndexOf(block), 1)
        this.#groupOf.delete(block)
        changed.set(group, changed.get(group))
      }
      if (addedNodes.length === 0) continue
      const added = [...(addedNodes as NodeListOf<ChildNode>)]
      const beside = (previousSibling ?? nextSibling) as ChildNode | null
      const group = (beside && this.#groupOf.get(beside)) ?? this.#add(null)
      group.blocks.splice(previousSibling ? group.blocks.lastIndexOf(beside!) + 1 : 0, 0, ...added)
      for (const block of added) this.#groupOf.set(block, group)
      changed.set(group, added.at(-1))
    }
    for (const [group, added] of changed) this.#show(group, added)
  }

  /** The part around what was added last keeps the slot that is drawn already: the cursor is there. */
  #show(group: DrawnGroup, added?: ChildNode): void {
    const { blocks, slot } = group
    if (blocks.length === 0) {
      slot.remove()
      this.#near.unobserve(slot)
    }
    const count =
      blocks.length > MAX_GROUP_SIZE ? Math.ceil(blocks.length / GROUP_SIZE) : Math.min(1, blocks.length)
    const size = Math.ceil(blocks.length / count)
    const own = added ? Math.max(0, Math.floor(blocks.indexOf(added) / size)) : 0
    const below = slot.nextSibling
    for (let index = 0; index < count; index++) {
      const part = index === own ? group : this.#add(index < own ? slot : below)
      part.blocks = blocks.slice(index * size, (index + 1) * size)
      for (const block of part.blocks) this.#groupOf.set(block, part)
      part.slot.assign(...(part.blocks as Element[]))
      part.slot.style.containIntrinsicHeight = `auto ${part.blocks.length * LINE_HEIGHT}px`
      showUnlessFolded(part)
      // What has come into a group that is near already is told, too.
      this.#near.unobserve(part.slot)
      this.#near.observe(part.slot)
    }
  }

  #add(below: Node | null): DrawnGroup {
    // Directly in the root: with an element around it, no selection could be made longer than its group.
    const slot = document.createElement('slot')
    slot.part.add('drawn-group')
    this.#root.insertBefore(slot, below)
    return { blocks: [], slot }
  }
}
