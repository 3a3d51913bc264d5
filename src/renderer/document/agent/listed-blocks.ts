import { type ToolSuccess, toolResultDataIssue } from '../../../shared/agent-tools/tool-result.ts'
import { type AgentBlock, deepCopyForAgent, inlineContentText } from '../../../shared/document/index.ts'
import { toolSuccess } from '../../tools/tool-executor.ts'

const READ = 'Document blocks read.'
const IS_BRIEF =
  'The document is long, so formatting and defaults are left out: a block without a type is a paragraph.'

/** The blocks as an agent gets them: whole, or as much of a long document as can be sent. */
export function listBlocks(blocks: readonly AgentBlock[]): ToolSuccess {
  const whole = { blocks: deepCopyForAgent(blocks), count: blocks.length }
  if (!toolResultDataIssue(whole)) return toolSuccess(whole, READ)
  let listed = blocks.map(briefBlock)
  while (toolResultDataIssue({ blocks: listed })) listed = listed.slice(0, Math.floor(listed.length * 0.8))
  const isCut = listed.length < blocks.length
  const message = isCut ? ` Only the first ${listed.length} of ${blocks.length} blocks are listed.` : ''
  return toolSuccess({ blocks: listed, count: blocks.length }, `${READ} ${IS_BRIEF}${message}`)
}

const DEFAULTS: readonly unknown[] = ['', 'default', 'left', false, undefined]

function briefBlock({ children = [], content, id, props = {}, type }: AgentBlock): AgentBlock {
  const own = Object.entries(props).filter(([, value]) => !DEFAULTS.includes(value))
  // A text table is told apart by its cells, which are no text alone.
  const text = Array.isArray(content) ? inlineContentText(content) : content
  return {
    ...(id !== undefined && { id }),
    ...(type !== 'paragraph' && { type }),
    ...(text !== undefined && { content: text }),
    ...(own.length > 0 && { props: Object.fromEntries(own) }),
    ...(children.length > 0 && { children: children.map(briefBlock) }),
  }
}
