/** Drawings by their source and theme: a chat that is opened again has its diagrams at once. */
const drawings = new Map<string, string>()
const MAX_DRAWINGS = 64
let lastId = 0

const currentTheme = () => (document.documentElement.classList.contains('dark') ? 'dark' : 'neutral')
const keyOf = (source: string) => `${currentTheme()}\0${source}`

export function knownDiagram(source: string): string | undefined {
  return drawings.get(keyOf(source))
}

/** How a diagram names a picture, in its markup or its styles, or writes something so that it can't be read here. */
const PICTURE =
  /<(?:img|image|svg|picture|video|audio|source|input|object|embed|link|style|table|t[dh]|body)\b|[&#](?:lt|#?0*60|#?x0*3c);|\bimg\s*['"]?\s*:|\burl\s*\(|@import|image-set|\\(?!n)/i

/** The kit asks for a diagram's pictures while it draws, with whatever stands in their addresses. */
export const mayLoadPictures = (source: string): boolean => PICTURE.test(source)

/** The picture as SVG. Fails where the source isn't a diagram. The kit is large and loads with the first of them. */
export async function drawDiagram(source: string): Promise<string> {
  const key = keyOf(source)
  const { default: mermaid } = await import('mermaid')
  mermaid.initialize({
    fontFamily: 'inherit',
    securityLevel: 'strict',
    startOnLoad: false,
    suppressErrorRendering: true,
    theme: currentTheme(),
  })
  lastId += 1
  const { svg } = await mermaid.render(`chat-diagram-${lastId}`, source)
  drawings.set(key, svg)
  const [oldest] = drawings.keys()
  if (drawings.size > MAX_DRAWINGS && oldest !== undefined) drawings.delete(oldest)
  return svg
}
