import MindElixir, { type MindElixirInstance, type Topic } from 'mind-elixir'
import 'mind-elixir/style.css'
import type { ReadableMindMap } from '../../../shared/canvas/mind-map-data.ts'
import { installMindMapBranchStyle } from './branches.ts'
import { MIND_MAP_DEFAULT_NODE_GAP } from './mind-map-sizes.ts'

/** The mind-map kit as it is used here: it lays out topics, edits their text and knows keys. The rest is the canvas's. */

const theme = {
  ...MindElixir.THEME,
  cssVar: { ...MindElixir.THEME.cssVar, '--node-gap-x': `${MIND_MAP_DEFAULT_NODE_GAP}px` },
}

const ESCAPES: Record<string, string> = { '"': '&quot;', '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** The kit puts texts into the page as markup. */
const escapeMarkup = (text: string) => text.replace(/["&<>]/g, sign => ESCAPES[sign]!)

/** Draws nothing before `init`, so that more can be set until then. */
export function createMindMapKit(element: HTMLDivElement): MindElixirInstance {
  const kit = new MindElixir({
    alignment: 'nodes',
    contextMenu: false,
    el: element,
    // What is undone here has to be undone in the stored map, too.
    allowUndo: false,
    markdown: escapeMarkup,
    // Its handlers for the pointer and the wheel stay away.
    overflowHidden: true,
    scaleMax: 1,
    scaleMin: 1,
    scaleSensitivity: 0,
    theme,
    toolBar: false,
  })
  kit.container.style.overflow = ''
  installMindMapBranchStyle(kit)
  kit.findEle = id => {
    const topic = kit.nodes.querySelector<Topic>(`[data-nodeid="me${CSS.escape(id)}"]`)
    if (!topic) throw new Error(`There is no topic ${id} to be seen.`)
    return topic
  }
  // Only the canvas scrolls and zooms.
  kit.move = () => false
  kit.scale = () => undefined
  kit.scrollIntoView = () => undefined
  return kit
}

export type { MindElixirInstance, Topic }
export type KitData = Parameters<MindElixirInstance['init']>[0]

export const kitDataOf = (data: ReadableMindMap) => data as unknown as KitData
