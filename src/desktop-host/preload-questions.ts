import { ASK_ADDRESS } from './addresses.ts'
import type { DevToolsSession, Fields } from './devtools-pipe.ts'
import { pathOfCopy } from './file-paths.ts'
import type { Answer, KeyStroke, Question } from './page-script.ts'

/** What preloads call themselves when they ask. A random name a launch, which no page knows. */
export const askName = `ask-${crypto.randomUUID()}`

/** Answers what preloads ask and wait for. Meanwhile their pages stand still. */
export function answerQuestions(session: DevToolsSession, isTaken: (key: KeyStroke) => boolean): void {
  session.on('Fetch.requestPaused', async ({ request, requestId }) => {
    if (request.url !== ASK_ADDRESS) return
    try {
      const question: Question = JSON.parse(request.postData)
      if (question.askName !== askName) throw new Error('The page itself asks.')
      const { file, key } = question
      const answer: Answer = file
        ? { path: await pathOfCopy(file, askName) }
        : { isTaken: key !== undefined && isTaken(key) }
      session.tell('Fetch.fulfillRequest', {
        requestId,
        responseCode: 200,
        // Frames have an origin of their own.
        responseHeaders: [{ name: 'access-control-allow-origin', value: '*' }],
        body: Buffer.from(JSON.stringify(answer)).toString('base64'),
      })
    } catch (error) {
      console.error('A question of a page stays without an answer:', error)
      session.tell('Fetch.failRequest', { requestId, errorReason: 'Failed' })
    }
  })
  // A page of the web stops inside the question, or at a `debugger` line of its own, which is passed over.
  session.on('Debugger.paused', async ({ callFrames: [frame] }) => {
    const evaluate = (expression: string): Promise<Fields> =>
      session.send('Debugger.evaluateOnCallFrame', {
        callFrameId: frame.callFrameId,
        expression,
        silent: true,
      })
    try {
      if (frame?.functionName !== askName) return
      const { result } = await evaluate('question.key')
      if (isTaken(JSON.parse(result.value))) await evaluate('question.answer = true')
    } catch {
      // The page went away.
    } finally {
      session.tell('Debugger.resume')
    }
  })
}
