import type { ServerResponse } from 'node:http'

/*
 * The cloud's models, scripted: what they answer is told once and streamed in the form that was asked for.
 */

export const MODELS = [
  { model: 'corvana-swift', protocol: 'openai-completions' },
  { model: 'corvana-deep', protocol: 'anthropic-messages' },
] as const

/** What a model does next: it writes, calls a tool, waits, is cut off, or ends without a word of why. */
export type ModelStep =
  string | { call: string; input: unknown } | { until: Promise<unknown> } | 'CUT OFF' | 'END'

/** The steps of an answer, or the status and the headers with which the service refuses. */
export type ModelAnswer = readonly ModelStep[] | { headers?: Record<string, string>; status: number }

/** A request, whichever form it has. */
export interface ModelRequest {
  model: string
  system: string
  /** What was said so far; results of tools stand as "tool". */
  messages: { role: string; text: string }[]
  tools: string[]
  body: string
}

interface Content {
  content?: unknown
  text?: string
  type: string
}
interface Body {
  messages: { content: string | Content[] | null; role: string }[]
  model: string
  system?: Content[]
  tools?: { function?: { name: string }; name?: string }[]
}

const textOf = (content: unknown): string =>
  typeof content === 'string'
    ? content
    : ((content ?? []) as Content[]).map(part => part.text ?? textOf(part.content)).join('')

export function readModelRequest(body: string): ModelRequest {
  const { messages, model, system, tools = [] } = JSON.parse(body) as Body
  const said = messages.map(({ content, role }) => {
    const isResult = Array.isArray(content) && content.some(({ type }) => type === 'tool_result')
    return { role: isResult ? 'tool' : role, text: textOf(content) }
  })
  return {
    body,
    messages: said.filter(({ role }) => role !== 'system'),
    model,
    system: system ? textOf(system) : (said.find(({ role }) => role === 'system')?.text ?? ''),
    tools: tools.map(tool => tool.function?.name ?? tool.name ?? ''),
  }
}

/** Without a script a model repeats what it was told. */
export const repeat = ({ messages }: ModelRequest): ModelAnswer => [`You wrote: ${messages.at(-1)?.text}`]

export async function streamModelAnswer(
  response: ServerResponse,
  { model }: ModelRequest,
  steps: readonly ModelStep[],
): Promise<void> {
  const isAnthropic = MODELS.some(known => known.model === model && known.protocol === 'anthropic-messages')
  const form = isAnthropic ? messagesForm(model) : completionsForm(model)
  const write = (events: object[]) => {
    for (const event of events) {
      const name = 'type' in event ? `event: ${event.type}\n` : ''
      response.write(`${name}data: ${JSON.stringify(event)}\n\n`)
    }
  }
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  response.flushHeaders()
  write(form.begin)
  let calls = 0
  for (const step of steps) {
    if (step === 'CUT OFF') {
      // What was written has to reach the other side first.
      await new Promise(resolve => setTimeout(resolve, 50))
      response.destroy()
      return
    }
    if (step === 'END') {
      response.end()
      return
    }
    if (typeof step === 'string') write(form.text(step))
    else if ('until' in step) await step.until
    else {
      write(
        form.call(
          `call_${calls}`,
          step.call,
          typeof step.input === 'string' ? step.input : JSON.stringify(step.input),
          calls,
        ),
      )
      calls += 1
    }
  }
  write(form.end(calls > 0))
  response.end(isAnthropic ? '' : 'data: [DONE]\n\n')
}

function completionsForm(model: string) {
  const chunk = (delta: object, finish_reason: string | null = null) => ({
    choices: [{ delta, finish_reason, index: 0 }],
    id: 'answer',
    model,
    object: 'chat.completion.chunk',
  })
  return {
    begin: [chunk({ content: '', role: 'assistant' })],
    text: (content: string) => [chunk({ content })],
    call: (id: string, name: string, input: string, index: number) => [
      chunk({ tool_calls: [{ function: { arguments: '', name }, id, index, type: 'function' }] }),
      chunk({ tool_calls: [{ function: { arguments: input }, index }] }),
    ],
    end: (hasCalls: boolean) => [
      chunk({}, hasCalls ? 'tool_calls' : 'stop'),
      {
        ...chunk({}),
        choices: [],
        usage: {
          completion_tokens: 20,
          prompt_tokens: 100,
          prompt_tokens_details: { cached_tokens: 60 },
          total_tokens: 120,
        },
      },
    ],
  }
}

function messagesForm(model: string) {
  let index = -1
  const block = (content_block: object, delta: object) => {
    index += 1
    return [
      { content_block, index, type: 'content_block_start' },
      { delta, index, type: 'content_block_delta' },
      { index, type: 'content_block_stop' },
    ]
  }
  const usage = {
    cache_creation_input_tokens: 0,
    cache_read_input_tokens: 60,
    input_tokens: 40,
    output_tokens: 1,
  }
  const message = {
    content: [],
    id: 'answer',
    model,
    role: 'assistant',
    stop_reason: null,
    type: 'message',
    usage,
  }
  return {
    begin: [{ message, type: 'message_start' }],
    text: (text: string) => block({ text: '', type: 'text' }, { text, type: 'text_delta' }),
    call: (id: string, name: string, input: string) =>
      block({ id, input: {}, name, type: 'tool_use' }, { partial_json: input, type: 'input_json_delta' }),
    end: (hasCalls: boolean) => [
      {
        delta: { stop_reason: hasCalls ? 'tool_use' : 'end_turn' },
        type: 'message_delta',
        usage: { output_tokens: 20 },
      },
      { type: 'message_stop' },
    ],
  }
}
