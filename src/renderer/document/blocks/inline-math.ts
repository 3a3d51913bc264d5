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

let renderCount = 0

function renderInlineMath(element: HTMLElement, expression: string): void {
  const renderId = `corvana-inline-math-${renderCount++}`
  element.dataset.renderId = renderId
  // The formula can be read before the typesetter has loaded, and when it can't be loaded.
  element.textContent = `$${expression}$`
  import('./math-typesetter.ts')
    .then(({ typesetMath }) => {
      if (element.dataset.renderId === renderId) element.innerHTML = typesetMath(expression, false)
    })
    .catch(() => {
      // The text that stands there already is what a reader gets.
    })
}
