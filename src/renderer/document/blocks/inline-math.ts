import { createInlineContentSpec } from '@blocknote/core'

const MATH_ATTRIBUTE = 'data-corvana-inline-math'

export const inlineMathSpec = createInlineContentSpec(
  {
    type: 'inlineMath' as const,
    propSchema: { expression: { default: '' as string } },
    content: 'none' as const,
  },
  {
    parse: element => {
      const expression = element.getAttribute(MATH_ATTRIBUTE)
      return expression === null ? undefined : { expression }
    },
    render: ({ props }) => {
      const dom = document.createElement('span')
      dom.className = 'corvana-inline-math'
      dom.setAttribute(MATH_ATTRIBUTE, props.expression)
      renderInlineMath(dom, props.expression)
      return { dom }
    },
    toExternalHTML: ({ props }) => {
      const dom = document.createElement('span')
      dom.setAttribute(MATH_ATTRIBUTE, props.expression)
      dom.textContent = `$${props.expression}$`
      return { dom }
    },
  },
)

let typesetter: Promise<typeof import('./math-typesetter.ts')> | undefined

/** Loaded once. For each further time the page would be searched for the typesetter's styles, which a long note notices. */
export function loadTypesetter(): Promise<typeof import('./math-typesetter.ts')> {
  typesetter ??= import('./math-typesetter.ts').catch(error => {
    typesetter = undefined
    throw error
  })
  return typesetter
}

let renderCount = 0

function renderInlineMath(element: HTMLElement, expression: string): void {
  const renderId = `corvana-inline-math-${renderCount++}`
  element.dataset.renderId = renderId
  // The formula can be read before the typesetter has loaded, and when it can't be loaded.
  element.textContent = `$${expression}$`
  loadTypesetter()
    .then(({ typesetMath }) => {
      if (element.dataset.renderId === renderId) element.innerHTML = typesetMath(expression, false)
    })
    .catch(() => {
      // The text that stands there already is what a reader gets.
    })
}
