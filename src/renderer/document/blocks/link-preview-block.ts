import { createBlockSpec } from '@blocknote/core'
import { codeElementLanguage, codeElementOf, findCodeElement } from './code-element.ts'
import {
  LINK_PREVIEW_DISPLAYS,
  type LinkPreviewDisplay,
  linkPreviewDisplay,
  parseLinkPreviewJson,
  writeLinkPreviewJson,
} from './link-preview.ts'

export const LINK_PREVIEW_LANGUAGE = 'link-preview'

export const createLinkPreviewBlockSpec = createBlockSpec(
  {
    type: 'linkPreview' as const,
    propSchema: {
      display: { default: 'card' as LinkPreviewDisplay, values: LINK_PREVIEW_DISPLAYS },
      showPasteAsMenu: { default: false },
      title: { default: '' as string },
      url: { default: '' as string },
    },
    content: 'none' as const,
  },
  {
    meta: { isolating: true, selectable: false },
    runsBefore: ['codeBlock'],
    parse: element => {
      const code = findCodeElement(element)
      if (!code || codeElementLanguage(code) !== LINK_PREVIEW_LANGUAGE) return undefined
      return parseLinkPreviewJson(code.textContent ?? '')
    },
    render: ({ props }) => {
      const dom = document.createElement('div')
      dom.className = 'document-link-preview'
      dom.contentEditable = 'false'
      const link = document.createElement('a')
      link.dataset.linkPreviewStyle = linkPreviewDisplay(props.display)
      link.href = props.url
      link.target = '_blank'
      link.rel = 'noopener noreferrer nofollow'
      if (props.display !== 'link') link.append(textElement('strong', props.title || props.url))
      if (props.display !== 'mention') link.append(textElement('span', props.url))
      dom.append(link)
      return { dom }
    },
    toExternalHTML: ({ props }) => codeElementOf(LINK_PREVIEW_LANGUAGE, writeLinkPreviewJson(props)),
  },
)

function textElement(name: string, text: string): HTMLElement {
  const element = document.createElement(name)
  element.textContent = text
  return element
}
