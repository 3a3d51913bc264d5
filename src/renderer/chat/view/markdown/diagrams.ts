import type { DiagramPlugin } from 'streamdown'

/** Draws diagrams. The kit is large and loads with the first of them. */
export const diagrams: DiagramPlugin = {
  name: 'mermaid',
  type: 'diagram',
  language: 'mermaid',
  getMermaid: () => ({
    initialize: () => undefined,
    async render(id, source) {
      const { default: mermaid } = await import('mermaid')
      mermaid.initialize({
        fontFamily: 'inherit',
        securityLevel: 'strict',
        startOnLoad: false,
        suppressErrorRendering: true,
        theme: document.documentElement.classList.contains('dark') ? 'dark' : 'neutral',
      })
      return mermaid.render(id, source)
    },
  }),
}
