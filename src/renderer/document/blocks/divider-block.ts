import { createBlockSpec, createDividerBlockConfig, createExtension } from '@blocknote/core'

export const createDocumentDividerBlockSpec = createBlockSpec(
  createDividerBlockConfig(),
  {
    meta: { isolating: false },
    parse: element => (element.tagName === 'HR' ? {} : undefined),
    render: () => {
      const dom = document.createElement('div')
      dom.className = 'document-draggable-divider'
      dom.contentEditable = 'false'
      dom.append(document.createElement('hr'))
      return { dom }
    },
    toExternalHTML: () => ({ dom: document.createElement('hr') }),
  },
  [
    createExtension({
      key: 'divider-block-shortcuts',
      inputRules: [{ find: /^---$/, replace: () => ({ type: 'divider', props: {}, content: [] }) }],
    }),
  ],
)
