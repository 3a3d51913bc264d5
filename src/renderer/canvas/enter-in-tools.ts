import type { Editor } from 'tldraw'

/** They take Enter for a wish to write in the selected shape, and fail where it holds something else than text. */
const DRAWING_TOOLS = ['arrow.idle', 'geo.idle', 'text.idle']

/** With a document or a frame selected, Enter would end the whole editor while such a tool is chosen. */
export function keepEnterFromOtherShapes(editor: Editor): void {
  for (const path of DRAWING_TOOLS) {
    const tool = editor.getStateDescendant(path)
    for (const name of ['onKeyDown', 'onKeyUp'] as const) {
      const follow = tool?.[name]?.bind(tool)
      if (!tool || !follow) continue
      tool[name] = info => {
        const shape = editor.getOnlySelectedShape()
        if (info.key !== 'Enter' || !shape || 'richText' in shape.props) follow(info)
      }
    }
  }
}
