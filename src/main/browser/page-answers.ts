import type { BrowserSelectionForChat, PageContext } from '../../shared/browser-records.ts'
import { contextPageLocation } from '../../shared/tasks/browser-address.ts'
import { isRecord } from '../../shared/unknown-values.ts'

/** Cleans what a web page has answered. The page may have made all of it up, in any form and of any length. */

type Fields = Record<string, unknown>

const TEXT = 4000
const LABEL = 80
const MOST_HREF = 2048

export const PAGE_SELECTION_LIMITS = { anchor: 160, text: 12_000 } as const

function fieldsOf(value: unknown): Fields | undefined {
  return isRecord(value) ? value : undefined
}

function cut(text: string, limit: number): string {
  // Twice as many units hold every character that counts.
  return [...text.slice(0, 2 * limit)].slice(0, limit).join('')
}

function textOf(value: unknown, limit: number): string {
  return typeof value === 'string' ? cut(value.trim(), limit) : ''
}

/** Where a link leads, without what a session may have put behind it. */
function linkOf(value: unknown): string {
  return typeof value === 'string' && value.length <= MOST_HREF ? (contextPageLocation(value) ?? '') : ''
}

/** Only what has a value; nothing when nothing has. */
function filled<Names extends string>(
  fields: Record<Names, string>,
): { [Name in Names]?: string } | undefined {
  const entries = Object.entries(fields).filter(([, value]) => value !== '')
  return entries.length > 0 ? (Object.fromEntries(entries) as { [Name in Names]?: string }) : undefined
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

export function cleanPageContext(answer: unknown): PageContext | null {
  const fields = fieldsOf(answer)
  if (!fields) return null
  const visibleText = textOf(fields.visibleText, TEXT)
  const headings = listOf(fields.headings)
    .map(heading => textOf(heading, LABEL))
    .filter(Boolean)
    .slice(0, 6)
  const interactiveElements = listOf(fields.interactiveElements)
    .flatMap(value => {
      const element = fieldsOf(value)
      return (
        (element &&
          filled({
            href: linkOf(element.href),
            label: textOf(element.label, LABEL),
            role: textOf(element.role, 24),
          })) ??
        []
      )
    })
    .slice(0, 4)
  if (!visibleText && headings.length === 0 && interactiveElements.length === 0) return null
  return { headings, interactiveElements, ...(visibleText && { visibleText }) }
}

export type PageSelection = Pick<BrowserSelectionForChat, 'anchor' | 'element' | 'text'>

/** Nothing for a page that reports nothing selected. */
export function cleanPageSelection(answer: unknown): PageSelection | undefined {
  const fields = fieldsOf(answer)
  if (typeof fields?.text !== 'string' || fields.text.trim() === '') return undefined
  const anchor = fieldsOf(fields.anchor) ?? {}
  const element = fieldsOf(fields.element) ?? {}
  const found = {
    anchor: filled({
      prefix: textOf(anchor.prefix, PAGE_SELECTION_LIMITS.anchor),
      suffix: textOf(anchor.suffix, PAGE_SELECTION_LIMITS.anchor),
    }),
    element: filled({
      accessibleName: textOf(element.accessibleName, 500),
      heading: textOf(element.heading, 500),
      href: linkOf(element.href),
      role: textOf(element.role, 100),
      tagName: textOf(element.tagName, 64).toLowerCase(),
    }),
  }
  return {
    text: cut(fields.text, PAGE_SELECTION_LIMITS.text),
    ...(found.anchor && { anchor: found.anchor }),
    ...(found.element && { element: found.element }),
  }
}
