/*
 * Brings the drawn topics in line with the map's data: the colour of each branch, the links, and
 * the buttons for folding. Colours are set as a custom property on a branch's wrapper, and
 * inheritance carries them down. Both exported functions can run again on the same elements,
 * because colours and fold buttons are compared with what is there before anything is written.
 */
import type { MindElixirInstance, Topic } from './mind-map-kit.ts'

/** What every topic carries beside its text: its branch's colour, and the buttons that fold its branch and add to it. */

type TopicNode = Topic['nodeObj']

/** A colour holds for all topics below, until one has a colour of its own. */
export function restyleMindMapTopics({ nodes }: MindElixirInstance): void {
  for (const wrapper of nodes.querySelectorAll<HTMLElement>(':scope > me-main > me-wrapper')) {
    // The first topic in document order is the branch's own, and its border holds the colour.
    const topic = wrapper.querySelector<Topic>('me-tpc')!
    setBranchColor(wrapper, topic.style.borderColor)
  }
}

function setBranchColor({ style }: HTMLElement, color: string): void {
  if (style.getPropertyValue('--mind-map-branch') !== color) style.setProperty('--mind-map-branch', color)
}

export function refreshMindMapControls({ container, nodeData, nodes }: MindElixirInstance): void {
  container.toggleAttribute('data-root-collapsed', nodeData.expanded === false)
  const counts = new Map<TopicNode, number>()
  // Counts from the leaves up and notes each result on the way. A topic with one bare child and
  // one that has three children gets 1 + (1 + 3) = 5. The numbers come from the data, so folded
  // branches count too.
  const countBelow = (node: TopicNode): number => {
    const count = (node.children ?? []).reduce((sum, child) => sum + 1 + countBelow(child), 0)
    counts.set(node, count)
    return count
  }
  countBelow(nodeData)
  for (const topic of nodes.querySelectorAll<Topic>('me-tpc')) {
    const { nodeObj: node } = topic
    // Only topics at least two levels below the root; the main branches get their colour from
    // their border.
    if (node.branchColor && node.parent?.parent) {
      setBranchColor(topic.parentElement.parentElement, node.branchColor)
    }
    // Only a written http or https address stays. Without its href a link no longer counts as text
    // for the pointer, and a press on it selects the topic.
    if (topic.link && !/^https?:/i.test(topic.link.getAttribute('href') ?? ''))
      topic.link.removeAttribute('href')
    const count = counts.get(node) ?? 0
    topic.toggleAttribute('data-last', count === 0)
    updateCollapseToggle(controlsOf(topic), count, node.expanded === false)
  }
}

/**
 * The buttons are reused only while they are the last child of the topic; otherwise a new set is
 * put at the end.
 */
function controlsOf(topic: Topic): HTMLElement {
  const last = topic.lastElementChild
  if (last instanceof HTMLElement && last.className === 'mind-map-controls') return last
  const controls = CONTROLS.cloneNode(true) as HTMLElement
  topic.append(controls)
  return controls
}

function updateCollapseToggle(controls: HTMLElement, count: number, isFolded: boolean): void {
  // Fold state and count in one text, such as "true 5". A fresh clone has none, so its first pass
  // builds the buttons.
  const state = `${isFolded} ${count}`
  if (controls.dataset.branch === state) return
  controls.dataset.branch = state
  for (const button of controls.querySelectorAll('[data-mind-action="toggle-collapse"]')) button.remove()
  if (count === 0) return
  const name = `${isFolded ? 'Expand' : 'Collapse'} ${count} child nodes`
  const toggle = createControl('toggle-collapse', name)
  toggle.toggleAttribute('data-folded', isFolded)
  controls.prepend(toggle)
  if (!isFolded) return
  // A folded branch also shows its count, as a second button with the same action. That shared
  // action is how both are found and removed above.
  const number = createControl('toggle-collapse', name)
  number.textContent = String(count)
  toggle.after(number)
}

function createControl(action: string, name: string): HTMLButtonElement {
  const button = document.createElement('button')
  button.type = 'button'
  button.tabIndex = -1
  button.dataset.mindAction = action
  button.ariaLabel = name
  button.title = name
  return button
}

/**
 * A template that is cloned for each topic. Clones carry no listeners; a click is recognised
 * further out by the action in the button's data.
 */
const CONTROLS = document.createElement('span')
CONTROLS.className = 'mind-map-controls'
CONTROLS.append(createControl('add-child', 'Add child node'))
