import type { AGENT_BLOCK_TYPES, AGENT_TEXT_BLOCK_TYPES } from '../../../shared/agent-tools/document-tools.ts'
import {
  type AgentBlock,
  isAgentTextBlockType,
  isSupportedMediaUrl,
  newAgentBlockId,
  normalizeBlockProps,
} from '../../../shared/document/index.ts'
import { parseMultiTableDocument, serializeMultiTableDocument } from '../../../shared/multi-table/index.ts'
import { isRecord, trimmedText } from '../../../shared/unknown-values.ts'
import { buildMultiTableFromToolInput } from '../../multi-table/index.ts'
import { normalizeCodeBlockLanguages } from '../blocks/code-languages.ts'
import { forceListItemsLeftAligned } from '../blocks/document-defaults.ts'
import { toLinkPreviewProps } from '../blocks/link-preview.ts'

type Members = Record<string, unknown>

export function normalizeBlocks<Value>(blocks: Value): Value {
  return forceListItemsLeftAligned(normalizeCodeBlockLanguages(blocks))
}

/** A block of what an agent says of it, or nothing when there is no such block. */
export function normalizeAgentBlock(input: unknown): AgentBlock | undefined {
  if (!isRecord(input)) return undefined
  const type = trimmedText(input.type)
  const id = trimmedText(input.id) || newAgentBlockId()
  if (isAgentTextBlockType(type)) {
    const props = normalizeBlockProps(input.props, type)
    return props && normalizeBlocks({ content: input.content ?? '', id, props, type })
  }
  const props = Object.hasOwn(PROPS_OF_TYPE, type) ? PROPS_OF_TYPE[type as TypeWithoutText](input) : undefined
  return props && { id, props, type }
}

type TypeWithoutText = Exclude<(typeof AGENT_BLOCK_TYPES)[number], (typeof AGENT_TEXT_BLOCK_TYPES)[number]>

const PROPS_OF_TYPE: Readonly<Record<TypeWithoutText, (input: Members) => Members | undefined>> = {
  image(input) {
    const url = trimmedText(input.url)
    if (!isSupportedMediaUrl(url)) return undefined
    const texts = ['caption', 'name'].filter(name => typeof input[name] === 'string')
    return { ...Object.fromEntries(texts.map(name => [name, trimmedText(input[name])])), url }
  },
  linkPreview({ title, url }) {
    return (toLinkPreviewProps({ title, url }) as Members | null) ?? undefined
  },
  multiTable(input) {
    try {
      return { document: serializeMultiTableDocument(buildMultiTableFromToolInput(input)) }
    } catch {
      return undefined
    }
  },
}

/** What is wrong with a table somewhere in the blocks, which would be shown as none. */
export function validateEmbeddedTables(blocks: readonly AgentBlock[]): string | undefined {
  for (const { children, props, type } of blocks) {
    if (type === 'multiTable') {
      if (typeof props?.document !== 'string') {
        return 'The document update contains an embedded multi-dimensional table without valid data.'
      }
      if (parseMultiTableDocument(props.document).kind === 'invalid') {
        return 'The document update contains an invalid embedded multi-dimensional table and was not applied.'
      }
    }
    const issue = validateEmbeddedTables(children ?? [])
    if (issue) return issue
  }
  return undefined
}
