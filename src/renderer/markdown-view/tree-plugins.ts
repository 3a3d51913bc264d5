import type { Link, Nodes, Paragraph, PhrasingContent, Root } from 'mdast'
import { fileUrlForPath, localFilePathFromHref, rewriteRelativeFileLink } from '../files/link-paths.ts'
import { readVisualizationParagraph, visualizationLinkFor } from './visualization-reference.ts'

/** What the chat reads in a Markdown tree that Markdown itself doesn't. Each runs after the renderer's own plug-ins. */

/** Children first: a visitor may replace what a node holds. */
function visit(node: Nodes, visitor: (node: Nodes) => void): void {
  if ('children' in node) for (const child of [...node.children]) visit(child, visitor)
  visitor(node)
}

/** A path with one level of brackets and a space somewhere, which Markdown wants in angle brackets. */
const PATH_DESTINATION =
  /^\]\(((?:\/(?!\/)|[a-z]:[\\/]|file:\/\/\/|file:\/\/localhost\/)(?:[^()\n]|\([^()\n]*\))*?)(?:(?<!\s)\s+(?:"[^"\n]*"|'[^'\n]*'))?\)/i

/** `[plan](/My Notes/plan.md)` is a link although its path has spaces. */
export function splitPathLinksWithSpaces() {
  return (tree: Root): void =>
    visit(tree, node => {
      if (!('children' in node) || node.type === 'link' || node.type === 'linkReference') return
      const children = node.children as PhrasingContent[]
      for (let index = 0; index < children.length; index += 1) {
        const replacement = pathLinkAt(children, index)
        if (replacement) children.splice(index, replacement.replaced, ...replacement.nodes)
      }
    })
}

/** The link that begins in a text, whose label may go on in one node of another kind: [`plan.md`](/My Notes/plan.md). */
function pathLinkAt(
  siblings: PhrasingContent[],
  index: number,
): { nodes: PhrasingContent[]; replaced: number } | undefined {
  const node = siblings[index]!
  if (node.type !== 'text') return undefined
  for (let end = node.value.indexOf(']('); end !== -1; end = node.value.indexOf('](', end + 1)) {
    let start = end - 1
    while (start >= 0 && node.value[start] !== '[' && node.value[start] !== ']') start -= 1
    if (node.value[start] !== '[' || node.value[start - 1] === '!') continue
    const link = pathLink(node.value.slice(end), [{ type: 'text', value: node.value.slice(start + 1, end) }])
    if (link) return { nodes: between(node.value.slice(0, start), link.node, link.rest), replaced: 1 }
  }
  const label = siblings[index + 1]
  const target = siblings[index + 2]
  if (!/(?:^|[^!])\[$/.test(node.value) || label?.type === 'text' || target?.type !== 'text') return undefined
  const link = label && pathLink(target.value, [label])
  return link && { nodes: between(node.value.slice(0, -1), link.node, link.rest), replaced: 3 }
}

function between(before: string, link: Link, after: string): PhrasingContent[] {
  const text = (value: string): PhrasingContent[] => (value ? [{ type: 'text', value }] : [])
  return [...text(before), link, ...text(after)]
}

function pathLink(text: string, children: PhrasingContent[]): { node: Link; rest: string } | undefined {
  const [match, destination] = PATH_DESTINATION.exec(text) ?? []
  if (!match || !destination?.includes(' ')) return undefined
  const path = localFilePathFromHref(destination)
  if (!path) return undefined
  return {
    node: { type: 'link', url: fileUrlForPath(path), children: children as Link['children'] },
    rest: text.slice(match.length),
  }
}

/** Gives every link to a file the one form of address that is let through on all systems. */
export const rewriteFileLinks = (workspacePath: string | undefined) => () => {
  return (tree: Root): void =>
    visit(tree, node => {
      if (node.type === 'paragraph') markLinkThatStandsAlone(node)
      if (node.type === 'image') {
        const path = localFilePathFromHref(node.url)
        // Only links are let through with the scheme of files.
        if (path !== undefined) node.url = fileUrlForPath(path).slice('file://'.length)
      }
      if (node.type !== 'link' && node.type !== 'definition') return
      const path =
        localFilePathFromHref(node.url) ??
        (workspacePath === undefined ? undefined : rewriteRelativeFileLink(node.url, workspacePath))
      if (path !== undefined) node.url = fileUrlForPath(path)
    })
}

function markLinkThatStandsAlone({ children }: Paragraph): void {
  const [link, ...others] = children.filter(child => child.type !== 'text' || child.value.trim())
  if (link?.type === 'link' && others.length === 0) {
    link.data = { ...link.data, hProperties: { dataMarkdownFileLinkLayout: 'block' } }
  }
}

/** "-€ 1,200", "12 %": a number with its sign, currency or unit. */
const AMOUNT =
  /^[-−–+±~≈<>]?\s?(?:\p{Sc}|[A-Z]{1,3}\$?)?\s?[-−–+]?\d[\d.,'’\s]*(?:\p{Sc}|%|‰|[a-zµ°][a-z/°]{0,5})?$/iu

/** A table that is short of room breaks its lines elsewhere. */
export function keepAmountsWhole() {
  return (tree: Root): void =>
    visit(tree, node => {
      if (node.type !== 'tableCell') return
      const [only, ...others] = node.children
      const isAmount = only?.type === 'text' && others.length === 0 && only.value.length < 24
      if (isAmount && AMOUNT.test(only.value.trim())) node.data = { hProperties: { dataAmount: '' } }
    })
}

export function embedVisualizationReferences() {
  return (tree: Root, file: unknown): void => {
    const source = String(file)
    visit(tree, node => {
      if (node.type !== 'paragraph') return
      const { end, start } = node.position ?? {}
      const shown = readVisualizationParagraph(source.slice(start?.offset, end?.offset).trim())
      if (shown !== undefined) (node as Paragraph).children = [shownReference(shown)]
    })
  }
}

function shownReference(
  shown: Exclude<ReturnType<typeof readVisualizationParagraph>, undefined>,
): PhrasingContent {
  if (typeof shown === 'string') return { type: 'text', value: shown }
  const label: PhrasingContent = { type: 'text', value: shown.title ?? 'Visualization' }
  return { type: 'link', url: visualizationLinkFor(shown), children: [label] }
}
