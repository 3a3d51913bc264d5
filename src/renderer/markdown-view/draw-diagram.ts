/** Drawings by their source and theme: a chat that is opened again has its diagrams at once. */
const drawings = new Map<string, string>()
const MAX_DRAWINGS = 64
let lastId = 0

const currentTheme = (): DiagramTheme =>
  document.documentElement.classList.contains('dark') ? 'dark' : 'neutral'
const keyOf = (source: string) => `${currentTheme()}\0${source}`

export function knownDiagram(source: string): string | undefined {
  return drawings.get(keyOf(source))
}

/** How a diagram names a picture, in its markup or its styles, or writes something so that it can't be read here. */
const PICTURE =
  /<(?:img|image|svg|picture|video|audio|source|input|object|embed|link|style|table|t[dh]|body)\b|[&#](?:lt|#?0*60|#?x0*3c);|\bimg\s*(?:['"]\s*)?:|\burl\s*\(|@import|image-set|\\(?!n)/i

/** The kit asks for a diagram's pictures while it draws, with whatever stands in their addresses. */
export const mayLoadPictures = (source: string): boolean => PICTURE.test(source)

/** What a diagram is called to those who don't see it. */
export function diagramName(source: string): string {
  const title = /^[ \t]*(?:accTitle\s*:|title\b:?)\s*(\S.*)$/m.exec(source)?.[1]
  return title ? `Diagram: ${title.trim()}` : 'Diagram'
}

type DiagramTheme = 'dark' | 'neutral'

let underWay: Promise<unknown> = Promise.resolve()

/**
 * A diagram's picture as SVG, in the font that the page has: it may be shown where the page's styles don't reach. Fails
 * where the source isn't a diagram. The kit is large and loads with the first of them.
 */
export async function renderDiagram(source: string, theme: DiagramTheme = currentTheme()): Promise<string> {
  const { default: mermaid } = await import('mermaid')
  const draw = () => {
    // The kit has one configuration for all of them.
    mermaid.initialize({
      fontFamily: getComputedStyle(document.body).fontFamily.replaceAll('"', "'"),
      securityLevel: 'strict',
      startOnLoad: false,
      suppressErrorRendering: true,
      theme,
    })
    lastId += 1
    return mermaid.render(`diagram-${lastId}`, source)
  }
  const drawing = underWay.then(draw, draw)
  underWay = drawing.catch(() => undefined)
  return (await drawing).svg
}

/** As `renderDiagram`, once for each diagram. */
export async function drawDiagram(source: string): Promise<string> {
  const key = keyOf(source)
  const svg = await renderDiagram(source)
  drawings.set(key, svg)
  const [oldest] = drawings.keys()
  if (drawings.size > MAX_DRAWINGS && oldest !== undefined) drawings.delete(oldest)
  return svg
}
