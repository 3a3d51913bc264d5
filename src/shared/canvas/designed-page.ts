/** The page that a design on a canvas shows: what an agent wrote, with rules that every such page begins with. */

export interface DesignedPage {
  css: string
  html: string
  title: string
}

/** Handlers that answer the user. Those that answer the page itself, such as a picture's `onerror`, are taken out. */
const ALLOWED_INLINE_EVENTS = new Set([
  'blur',
  'change',
  'click',
  'dblclick',
  'focus',
  'input',
  'keydown',
  'keyup',
  'mousedown',
  'mouseup',
  'pointerdown',
  'pointerup',
  'submit',
])

const INLINE_EVENT = /\son([a-z]+)\s*=\s*(?:"[^"]*"|'[^']*'|[^\s>]+)/gi

const BASE_RULES = `
*, *::before, *::after { box-sizing: border-box; }
html, body {
  margin: 0;
  width: 100%;
  min-height: 100%;
  background: #ffffff;
  color: #111827;
  font-family: Inter, ui-sans-serif, system-ui, -apple-system, BlinkMacSystemFont, "Segoe UI", sans-serif;
}
body { overflow: auto; }
button, input, textarea, select { font: inherit; }
`

export function escapeHtmlText(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
}

export function sanitizeDomComponentHtml(html: string): string {
  return html.replace(INLINE_EVENT, (attribute, name: string) =>
    ALLOWED_INLINE_EVENTS.has(name.toLowerCase()) ? attribute : '',
  )
}

/** Takes out what would load or run something. */
export function sanitizeDomComponentCss(css: string): string {
  const withoutImports = replaceSpans(css, /@import\b/gi, ';', '')
  const withoutExpressions = replaceSpans(withoutImports, /expression\s*\(/gi, ')', '')
  return replaceSpans(withoutExpressions, /url\s*\(\s*javascript:/gi, ')', '')
}

/**
 * Everything from each beginning to the next end. One pattern for both would look for an end that isn't there from every
 * beginning anew, and a page of a megabyte would hold the window up for minutes.
 */
function replaceSpans(text: string, beginning: RegExp, end: string, replacement: string): string {
  let result = ''
  let from = 0
  for (const { 0: begun, index } of text.matchAll(beginning)) {
    if (index < from) continue
    const last = text.indexOf(end, index + begun.length)
    if (last < 0) break
    result += text.slice(from, index) + replacement
    from = last + end.length
  }
  return result + text.slice(from)
}

export function buildDomComponentPage({ css, html, title }: DesignedPage): string {
  return `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="UTF-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtmlText(title)}</title>
<style>${BASE_RULES}${sanitizeDomComponentCss(css)}</style>
</head>
<body>${sanitizeDomComponentHtml(html)}</body>
</html>`
}

/** What can be read in it, for searches and for agents. */
export function domComponentText({ html, title }: Pick<DesignedPage, 'html' | 'title'>): string {
  return `${title}\n${replaceSpans(html, /</g, '>', ' ')}`
}
