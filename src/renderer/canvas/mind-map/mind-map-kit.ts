import MindElixir, { type MindElixirInstance, type Topic } from 'mind-elixir'
import { isRecord } from '../../../shared/unknown-values.ts'
import 'mind-elixir/style.css'
import type { ReadableMindMap } from '../../../shared/canvas/mind-map-data.ts'
import { allowWebMedia } from '../../surface/allowed-web-media.ts'
import { loadsSomething, mayLoad } from '../web/web-addresses.ts'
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
    imageProxy: address => (mayLoad(address) ? address : ASKED_PICTURE),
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
  kit.container.addEventListener('click', loadPressedPicture)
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

export const kitDataOf = (data: ReadableMindMap) => markStyles(data) as KitData

/** Before a style that would make the page load something: the browser makes nothing of it, and the kit keeps it. */
const NOT_DRAWN = 'not drawn\u2060: '
const STYLED = new Set(['branchColor', 'style', 'theme'])

function markStyles(value: unknown, isStyle = false): unknown {
  if (typeof value === 'string') return isStyle && loadsSomething(value) ? NOT_DRAWN + value : value
  if (Array.isArray(value)) return value.map(item => markStyles(item, isStyle))
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, entry]) => [key, markStyles(entry, isStyle || STYLED.has(key))]),
  )
}

/** What is drawn, as it is stored. */
export const storedMapText = (kit: MindElixirInstance): string =>
  kit.getDataString().replaceAll(NOT_DRAWN, '')

/** Stands for a picture of the web until somebody has pressed it. */
const ASKED_PICTURE = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 48"><rect width="120" height="48" rx="6" fill="#f2f2f2"/>
<text x="60" y="28" fill="#606060" font-family="sans-serif" font-size="12" text-anchor="middle">Load picture</text></svg>`,
)}`

function loadPressedPicture({ target }: MouseEvent): void {
  if (!(target instanceof HTMLImageElement) || target.src !== ASKED_PICTURE) return
  const address = target.closest<Topic>('me-tpc')?.nodeObj.image?.url
  if (!address) return
  allowWebMedia(address)
  target.src = address
}
