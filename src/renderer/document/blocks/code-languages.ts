import { bundledLanguagesInfo } from 'shiki/langs'
import { isRecord } from '../../../shared/unknown-values.ts'

interface CodeLanguage {
  aliases?: string[]
  name: string
}

const OWN_LANGUAGES: [string, CodeLanguage][] = [
  ['latex', { aliases: ['tex', 'katex'], name: 'LaTeX' }],
  ['mermaid', { aliases: ['mmd'], name: 'Mermaid' }],
  ['text', { aliases: ['plaintext', 'plain', 'txt'], name: 'Plain text' }],
]

const catalogue = bundledLanguagesInfo.map(({ aliases, id, name }): [string, CodeLanguage] => [
  id,
  aliases?.length ? { aliases, name } : { name },
])

/** Where the highlighter's catalogue has a language of ours, the later entry, ours, wins. */
export const CODE_BLOCK_LANGUAGES: Record<string, CodeLanguage> = Object.fromEntries(
  [...catalogue, ...OWN_LANGUAGES].sort(
    ([idA, a], [idB, b]) => a.name.localeCompare(b.name) || idA.localeCompare(idB),
  ),
)

const idOfName = new Map<string, string>()
for (const [id, { aliases = [], name }] of Object.entries(CODE_BLOCK_LANGUAGES)) {
  for (const key of [id, name, ...aliases]) idOfName.set(key.toLocaleLowerCase(), id)
}

/** The id of a language that goes by several names; one that nobody knows keeps its own. */
export function canonicalCodeLanguage(language: string): string {
  const name = language.trim()
  return idOfName.get(name.toLocaleLowerCase()) ?? name
}

/** Gives the code blocks of a tree their languages' ids. What needs no change stays the same object. */
export function normalizeCodeBlockLanguages<Value>(value: Value): Value {
  if (Array.isArray(value)) {
    const items = value.map(item => normalizeCodeBlockLanguages(item))
    return items.some((item, index) => item !== value[index]) ? (items as Value) : value
  }
  if (!isRecord(value)) return value
  const changes: Record<string, unknown> = {}
  if (Array.isArray(value.children)) {
    const children = normalizeCodeBlockLanguages(value.children)
    if (children !== value.children) changes.children = children
  }
  if (value.type === 'codeBlock' && isRecord(value.props) && typeof value.props.language === 'string') {
    const { displayMath } = value.props
    const language = canonicalCodeLanguage(value.props.language)
    const dropsMath = displayMath === true && language !== 'latex'
    if (language !== value.props.language || dropsMath) {
      changes.props = { ...value.props, language, ...(dropsMath && { displayMath: false }) }
    }
  }
  return Object.keys(changes).length > 0 ? { ...value, ...changes } : value
}

export const DISPLAY_MATH_LANGUAGE = 'corvana-display-math'
