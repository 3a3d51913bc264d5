/** By their names without the prefix, which programs choose. */
export const within = (element: Document | Element | undefined, name: string): Element[] =>
  [...(element?.getElementsByTagName('*') ?? [])].filter(({ localName }) => localName === name)

export const attributeOf = (element: Element | undefined, name: string): string =>
  [...(element?.attributes ?? [])].find(attribute => attribute.name.replace(/^.*:/, '') === name)?.value ?? ''

/** An element of the same kind as the other. Most say by their value what they mean. */
export function make(other: Element, name: string, content: Node | string = '', value?: string): Element {
  const { namespaceURI, ownerDocument, tagName } = other
  const prefix = tagName.replace(/[^:]*$/, '')
  const element = ownerDocument.createElementNS(namespaceURI, prefix + name)
  if (value !== undefined) element.setAttributeNS(namespaceURI, `${prefix}val`, value)
  element.append(content)
  return element
}
