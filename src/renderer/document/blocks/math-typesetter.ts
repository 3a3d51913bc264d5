import katex from 'katex'
import 'katex/dist/katex.min.css'

/** The markup of a formula. Errors in it are drawn in place. */
export function typesetMath(expression: string, displayMode: boolean): string {
  return katex.renderToString(expression, { displayMode, strict: 'ignore', throwOnError: false })
}
