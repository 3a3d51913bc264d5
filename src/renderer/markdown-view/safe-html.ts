import type { Nodes, Root } from 'mdast'
import { defaultRehypePlugins, registerRawHtmlPlugin } from 'streamdown'

interface Schema {
  attributes: Record<string, unknown[]>
  protocols: Record<string, string[]>
}

const [sanitize, schema] = defaultRehypePlugins.sanitize as [(schema: Schema) => unknown, Schema]

interface HtmlNode {
  type: string
  children?: HtmlNode[]
}
type ReadHtml = (tree: HtmlNode, file: unknown) => HtmlNode

const hasTags = ({ children, type }: HtmlNode): boolean => type === 'raw' || !!children?.some(hasTags)

/** Makes elements of the tags in a text. Most have none, and reading those takes as long as the rest of their drawing. */
export function readTags(): ReadHtml {
  const read = (defaultRehypePlugins.raw as () => ReadHtml)()
  return (tree, file) => (hasTags(tree) ? read(tree, file) : tree)
}
// Without it the kit would show tags as text.
registerRawHtmlPlugin(readTags)

/**
 * Leaves out scripts, styles and handlers. The kit compares the options of every plug-in for every block that it draws,
 * so this one takes none.
 */
export function sanitizeHtml(): unknown {
  const { attributes, protocols } = schema
  return sanitize({
    ...schema,
    attributes: {
      ...attributes,
      a: [...(attributes.a ?? []), 'dataMarkdownFileLinkLayout'],
      p: [...(attributes.p ?? []), 'dataAsWritten'],
      td: [...(attributes.td ?? []), 'dataAmount'],
    },
    protocols: { ...protocols, href: [...(protocols.href ?? []), 'file'] },
  })
}

/**
 * `Promise<User>` written without code marks reads as HTML with an element that doesn't exist, and would vanish. It is
 * text.
 */
export function showUnknownElements() {
  const show = (node: Nodes): void => {
    if ('children' in node) node.children.forEach(show)
    const name = node.type === 'html' && /^<\/?([a-z][\w.:-]*)/i.exec(node.value)?.[1]
    if (name && document.createElement(name) instanceof HTMLUnknownElement) {
      Object.assign(node, { type: 'text' })
    }
  }
  return (tree: Root): void => show(tree)
}
