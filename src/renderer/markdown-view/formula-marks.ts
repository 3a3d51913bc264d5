import type { Nodes, Paragraph, Root } from 'mdast'

const CODE_OR_FORMULA = /(```|~~~)[\s\S]*?(?:\1|$)|`[^`\n]*`|\\\((.+?)\\\)|\\\[([\s\S]+?)\\\]/g

/** Many models write `\(x\)` and `\[x\]`, where Markdown reads a bracket with a useless backslash. */
export function withDollarFormulas(text: string): string {
  if (!text.includes('\\(') && !text.includes('\\[')) return text
  return text.replace(CODE_OR_FORMULA, (match, _, inline?: string, display?: string) => {
    const formula = inline ?? display
    return formula === undefined ? match : `$$${formula.trim().replace(/\s*\n\s*/g, ' ')}$$`
  })
}

/** A formula that has a paragraph to itself is set as one of its own, also when it is written on one line. */
export function setFormulasApart() {
  const setApart = (node: Nodes): void => {
    if ('children' in node) node.children.forEach(setApart)
    const formula = node.type === 'paragraph' && onlyFormulaOf(node)
    if (formula) Object.assign(node, { data: { hName: 'pre' } })
  }
  return (tree: Root): void => setApart(tree)
}

function onlyFormulaOf({ children: [formula, ...others] }: Paragraph): boolean {
  return (formula?.type as string) === 'inlineMath' && others.length === 0
}
