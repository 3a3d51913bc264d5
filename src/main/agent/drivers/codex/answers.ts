import type { AgentRunEvent } from '../../../../shared/agent-tools/agent-run.ts'
import type { UserInputAnswer } from '../../../../shared/agent-tools/elicitation-form.ts'
import type { DriverRunRequest } from '../driver.ts'
import type { ToolBridge } from '../tool-bridge.ts'
import { requestUserInput } from '../user-input-broker.ts'
import type { CodexRequest, UserInputQuestion } from './protocol.ts'

export interface AnswerContext {
  request: DriverRunRequest
  bridge: ToolBridge
  emit(event: AgentRunEvent): void
}

/** What Codex may do on the user's machine. A run that he has stopped is allowed nothing more. */
const mayAct = ({ request: { policy, signal } }: AnswerContext) =>
  policy.nativeRuntime === 'full-access' && !signal.aborted

/** The answer to what Codex asks during a run; undefined for a question that is not known. */
export function answerCodexRequest(
  request: CodexRequest,
  context: AnswerContext,
): Promise<unknown> | undefined {
  switch (request.method) {
    case 'item/tool/call':
      return callTool(request.params, context.bridge)
    case 'item/tool/requestUserInput':
      return askQuestions(request.params.questions, context)
    case 'mcpServer/elicitation/request':
      return elicit(request.params, context)
    // The run was started with full access; these come only when something outside of it demands a question.
    case 'item/commandExecution/requestApproval':
    case 'item/fileChange/requestApproval':
      return Promise.resolve({ decision: mayAct(context) ? 'accept' : 'decline' })
    case 'item/permissions/requestApproval':
      return Promise.resolve({
        permissions: mayAct(context) ? request.params.permissions : {},
        scope: 'turn',
      })
    default:
      return undefined
  }
}

type Params<Method extends CodexRequest['method']> = Extract<CodexRequest, { method: Method }>['params']

async function callTool({ tool, arguments: input }: Params<'item/tool/call'>, bridge: ToolBridge) {
  const result = await bridge.call(tool, input)
  return { contentItems: [{ type: 'inputText', text: JSON.stringify(result) }], success: result.success }
}

function ask(
  question: { serverName: string; message: string; form: unknown },
  { request, emit }: AnswerContext,
): Promise<UserInputAnswer> {
  const { runId, signal, supportsUserInput } = request
  // The page no longer shows what a stopped run asks.
  if (signal.aborted) return Promise.resolve({ action: 'cancel' })
  return new Promise(deliver => requestUserInput({ ...question, runId, supportsUserInput, emit, deliver }))
}

async function elicit(params: Params<'mcpServer/elicitation/request'>, context: AnswerContext) {
  const answered = (action: UserInputAnswer['action'], content: unknown = null) => ({
    action,
    content,
    _meta: null,
  })
  const { serverName, mode, message = '', requestedSchema, url, _meta } = params
  const approvalKind = (_meta as { codex_approval_kind?: string } | null | undefined)?.codex_approval_kind
  // Codex asks before each call of the user's own tool servers, which full access has settled.
  if (approvalKind === 'mcp_tool_call') return mayAct(context) ? answered('accept', {}) : answered('decline')
  if (mode === 'openai/userVerification') return answered('decline')
  const form = mode === 'url' ? { type: 'object', properties: {} } : requestedSchema
  const text = mode === 'url' ? `${message}\n${url}` : message
  const answer = await ask({ serverName, message: text, form }, context)
  return answered(answer.action, answer.action === 'accept' ? answer.content : null)
}

/** The key of the field for an answer that is none of the options. */
const otherKey = (index: number) => `answer-${index}-other`
const answerKey = (index: number) => `answer-${index}`

/** Several questions come at once and make one form. */
async function askQuestions(questions: UserInputQuestion[], context: AnswerContext) {
  const properties: Record<string, unknown> = {}
  const required: string[] = []
  for (const [index, { header, question, options, isOther }] of questions.entries()) {
    const choices = options?.map(option => option.label) ?? []
    const field = { type: 'string', title: header || question, description: question }
    properties[answerKey(index)] = choices.length > 0 ? { ...field, enum: choices } : field
    if (choices.length > 0 && isOther) {
      properties[otherKey(index)] = { type: 'string', title: 'Other answer' }
    } else {
      required.push(answerKey(index))
    }
  }
  const message = questions.length === 1 ? (questions[0]?.question ?? '') : 'Codex has some questions.'
  const form = { type: 'object', properties, required }
  const answer = await ask({ serverName: 'Codex', message, form }, context)
  const content = answer.action === 'accept' ? answer.content : {}
  const answers = questions.map(({ id }, index) => {
    const given = [content[otherKey(index)], content[answerKey(index)]].find(value => value)
    return [id, { answers: given === undefined ? [] : [String(given)] }]
  })
  return { answers: Object.fromEntries(answers) }
}
