/*
 * Defines the block for a link to a page and its form outside the editor, a code element whose
 * language marks it and whose text is JSON of the props. Parsing and exporting must agree on both,
 * or a copied link comes back as code.
 */
import { createBlockSpec } from '@blocknote/core'
import { codeElementLanguage, codeElementOf, findCodeElement } from './code-element.ts'
import {
  LINK_PREVIEW_DISPLAYS,
  LINK_PREVIEW_LANGUAGE,
  type LinkPreviewDisplay,
  parseLinkPreviewJson,
  writeLinkPreviewJson,
} from './link-preview.ts'
import { linkPreviewView } from './link-preview-view.ts'

/**
 * Runs before the code block's rule, which could otherwise claim the same element.
 */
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
      // Code in another language is left to the other rules.
      if (!code || codeElementLanguage(code) !== LINK_PREVIEW_LANGUAGE) return undefined
      return parseLinkPreviewJson(code.textContent ?? '')
    },
    render: (block, editor) => linkPreviewView(block, editor),
    toExternalHTML: ({ props }) => codeElementOf(LINK_PREVIEW_LANGUAGE, writeLinkPreviewJson(props)),
  },
)
