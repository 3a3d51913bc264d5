import { readableMindMap } from '../../../shared/canvas/mind-map-data.ts'
import { writesCharacter } from '../../base/early-keys.ts'
import type { MindMap } from './mind-map.ts'
import { kitDataOf, type Topic } from './mind-map-kit.ts'
import { deleteTopics } from './topic-actions.ts'

/** A map that has the keyboard takes the keys that mean something to topics. The others, such as those of tools, are the canvas's. */

/** What the kit has commands for. */
const KIT_KEYS = new Set([
  'ArrowDown',
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'Enter',
  'F1',
  'F2',
  'PageDown',
  'PageUp',
  'Tab',
])

const TOPICS_TYPE = 'application/x-corvana-mind-map-topics'

/** Longer than one pauses between two letters. */
const WRITING_PAUSE_MS = 1000

const isInText = ({ target }: Event) => target instanceof Element && target.closest('#input-box') !== null

export function installTopicKeys(map: MindMap): () => void {
  const { container, el } = map.kit
  const kitKeys = container.onkeydown
  container.onkeydown = event => {
    if (isInText(event) || event.isComposing) return
    if (isOwnKey(event)) {
      // Without it Ctrl+A would select the texts of the whole page.
      event.preventDefault()
      runKey(map, event)
    } else if (KIT_KEYS.has(event.key)) {
      kitKeys?.call(container, event)
      const topic = map.kit.currentNode
      if (topic && !map.writing.isOpen) map.bringIntoView(topic)
    }
  }
  const listening = new AbortController()
  const { signal } = listening
  const keep = (event: KeyboardEvent) => {
    if (isCanvasZoom(event)) return
    if (isInText(event) || KIT_KEYS.has(event.key) || isOwnKey(event)) event.stopPropagation()
  }
  let writesUntil = 0
  // Who ends a topic may write on before he has looked. Those letters are no tools: one of them is the eraser, and the next
  // press would delete the map.
  const keepLetters = (event: KeyboardEvent) => {
    const { key, timeStamp } = event
    const isEnd = isInText(event) && (key === 'Enter' || key === 'Tab')
    const isWritingOn = !isInText(event) && writesCharacter(event) && timeStamp < writesUntil
    if (isWritingOn) event.stopPropagation()
    if (isWritingOn || isEnd) writesUntil = timeStamp + WRITING_PAUSE_MS
    else if (KIT_KEYS.has(key) || isOwnKey(event)) writesUntil = 0
  }
  el.addEventListener('keydown', keepLetters, { capture: true, signal })
  el.addEventListener('keydown', keep, { signal })
  el.addEventListener('keyup', keep, { signal })
  for (const type of ['copy', 'cut', 'paste'] as const) {
    // The kit has listeners of its own further in.
    const run = (event: ClipboardEvent) => {
      // The map as a whole is the canvas's to copy.
      if (!isInText(event) && map.kit.currentNodes.length === 0) return
      event.stopPropagation()
      if (isInText(event) || !event.clipboardData) return
      event.preventDefault()
      if (type === 'paste') pasteTopics(map, event.clipboardData)
      else copyTopics(map, event.clipboardData, type === 'cut')
    }
    el.addEventListener(type, run, { capture: true, signal })
  }
  return () => {
    listening.abort()
    container.onkeydown = null
  }
}

const hasCommand = ({ ctrlKey, metaKey }: KeyboardEvent) => ctrlKey || metaKey

const isCanvasZoom = (event: KeyboardEvent) => hasCommand(event) && ['+', '-', '0', '='].includes(event.key)

/** What `runKey` does something for. */
function isOwnKey(event: KeyboardEvent): boolean {
  const key = event.key.toLowerCase()
  return ['backspace', 'delete', 'escape'].includes(key) || (hasCommand(event) && 'ayz'.includes(key))
}

function runKey(map: MindMap, event: KeyboardEvent): void {
  const { kit } = map
  const key = event.key.toLowerCase()
  if (key === 'z' && hasCommand(event)) {
    if (event.shiftKey) map.redo()
    else map.undo()
  } else if (key === 'y' && hasCommand(event)) map.redo()
  else if (key === 'delete' || key === 'backspace') {
    if (kit.currentArrow) kit.removeArrow()
    else if (kit.currentSummary) kit.removeSummary(kit.currentSummary.summaryObj.id)
    else if (kit.currentNodes.length > 0) deleteTopics(map, kit.currentNodes)
    // The map as a whole is selected. A key that is held down has taken something else before.
    else if (!event.repeat) map.deleteShape()
  } else if (key === 'escape') {
    map.clearSelection()
  }
}

/** A topic that lies below another one goes along with it. */
function topmost(topics: readonly Topic[]): Topic['nodeObj'][] {
  const nodes = new Set(topics.map(({ nodeObj }) => nodeObj))
  return [...nodes].filter(({ parent }) => {
    for (let above = parent; above; above = above.parent) if (nodes.has(above)) return false
    return true
  })
}

function copyTopics(map: MindMap, clipboard: DataTransfer, isCut: boolean): void {
  const { kit } = map
  const nodes = topmost(kit.currentNodes)
  if (nodes.length === 0) return
  clipboard.setData(TOPICS_TYPE, kit.stringifyData(nodes))
  clipboard.setData('text/plain', nodes.map(node => outlineOf(node)).join('\n'))
  // The root stays: without it there is no map to paste into.
  if (isCut && nodes.every(({ parent }) => parent)) deleteTopics(map, kit.currentNodes)
}

/** For every other program. */
function outlineOf({ children = [], topic }: Topic['nodeObj'], indent = ''): string {
  return [indent + topic, ...children.map(child => outlineOf(child, `${indent}\t`))].join('\n')
}

function pasteTopics(map: MindMap, clipboard: DataTransfer): void {
  const { kit } = map
  const copied = clipboard.getData(TOPICS_TYPE)
  if (!copied || !kit.currentNode) return
  const topics = (JSON.parse(copied) as unknown[]).flatMap(nodeData => {
    // Anybody can have put it there.
    const readable = readableMindMap({ nodeData })
    return readable ? [{ nodeObj: kitDataOf(readable).nodeData } as Topic] : []
  })
  void kit.copyNodes(topics, kit.currentNode)
}
