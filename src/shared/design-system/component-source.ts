import { COMPONENT_FAMILIES } from './component-families.ts'
import type { ComponentNode, ComponentTree, JsonValue } from './component-tree.ts'

/** Which names a module of controls holds, in the order in which the imports are written. */
export const COMPONENT_IMPORT_MAP: readonly { names: readonly string[]; path: string }[] = Object.entries(
  COMPONENT_FAMILIES,
).map(([family, names]) => ({ names, path: `@/components/ui/${family}` }))

/** A tree as source text that somebody can put into a project of their own. */
export function exportComponentSource({ root }: ComponentTree): string {
  const used = new Set<string>()
  collectTypes(root, used)
  const imports = COMPONENT_IMPORT_MAP.flatMap(({ names, path }) => {
    const imported = names.filter(name => used.has(name))
    return imported.length > 0 ? [`import { ${imported.join(', ')} } from "${path}";`] : []
  })
  return [
    ...imports,
    ...(imports.length > 0 ? [''] : []),
    'export function GeneratedComponent() {',
    '  return (',
    componentNodeToSource(root, 4),
    '  );',
    '}',
  ].join('\n')
}

function collectTypes(node: ComponentNode, types: Set<string>): void {
  types.add(node.type)
  for (const child of node.children ?? []) collectTypes(child, types)
}

export function componentNodeToSource(node: ComponentNode, indentation: number): string {
  const { children = [], props = {}, text, type } = node
  const space = ' '.repeat(indentation)
  if (type === 'Text') {
    const { text: textProperty, ...others } = props
    const shown = text ?? (typeof textProperty === 'string' ? textProperty : '')
    return `${space}<span${attributesOf(others)}>{${JSON.stringify(shown)}}</span>`
  }
  const tag = `${type}${attributesOf(props)}`
  const content = [
    ...(text ? [`{${JSON.stringify(text)}}`] : []),
    ...children.map(child => componentNodeToSource(child, indentation + 1)),
  ]
  if (content.length === 0) return `${space}<${tag} />`
  return [`${space}<${tag}>`, ...content, `${space}</${type}>`].join('\n')
}

const ATTRIBUTE_NAME = /^[A-Za-z_][\w-]*$/

function attributesOf(props: Record<string, JsonValue>): string {
  return Object.entries(props)
    .map(([name, value]) => ` ${attributeOf(name, value)}`)
    .join('')
}

function attributeOf(name: string, value: JsonValue): string {
  const json = JSON.stringify(value)
  // The agent chose the name: written as it came it could be code, which would then run in somebody's project.
  if (!ATTRIBUTE_NAME.test(name)) return `{...{${JSON.stringify(name)}: ${json}}}`
  if (value === true) return name
  // Markup has no escapes of JSON's, and some of its own.
  const isPlainText = typeof value === 'string' && json === `"${value}"` && !value.includes('&')
  return isPlainText ? `${name}=${json}` : `${name}={${json}}`
}
