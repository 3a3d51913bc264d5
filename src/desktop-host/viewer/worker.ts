import { parentPort, workerData } from 'node:worker_threads'
import { ShownPictures } from './changed-rows.ts'
import type { Done, Question, Told } from './messages.ts'
import { OwnWindow, type WindowState } from './own-window.ts'
import { ViewerServer } from './viewer-server.ts'

/*
 * The viewer's server has a thread of its own, so that a question can be answered while the application stands still
 * for it.
 */

export interface WorkerSetup {
  page: { text: string; script: string }
  folder: string
  /** An installed Chromium that can show windows, where there is a screen. */
  window?: { program: string; profile: string; width: number; height: number }
  /** The port of the last start: whoever forwards it from another computer finds it again. */
  port: number
}

export type FromWorker =
  | { type: 'address'; address: string }
  | { type: 'port'; port: number }
  | { type: 'entered' }
  | { type: 'done'; event: Done }
  | { type: 'close' }
  | { type: 'lost'; address: string }
  | { type: 'left'; address: string }

export type ToWorker =
  | { type: 'tell'; told: Told; picture?: string }
  | { type: 'state'; state: WindowState }
  | { type: 'end' }
  /** The answer's number, and one more, goes into the shared memory, where the application waits for it. */
  | { type: 'ask'; id: number; question: Question; answer: Int32Array }

const setup = workerData as WorkerSetup
const say = (message: FromWorker) => parentPort!.postMessage(message)
let own = setup.window && new OwnWindow(setup.window, () => say({ type: 'close' }))
let asked: Extract<ToWorker, { type: 'ask' }> | undefined

function answer(button: number): void {
  if (!asked) return
  Atomics.store(asked.answer, 0, button + 1)
  Atomics.notify(asked.answer, 0)
  server.tell({ type: 'withdrawn', id: asked.id })
  asked = undefined
}

const showQuestion = ({ id, question }: { id: number; question: Question }) =>
  server.tell({ type: 'question', id, question })

const shown = new ShownPictures()
const server = new ViewerServer(setup.page, setup.folder, {
  entered() {
    shown.forget()
    say({ type: 'entered' })
    if (asked) showQuestion(asked)
  },
  done(event) {
    if (event.type === 'answer' && event.id === asked?.id) answer(Number(event.answer))
    say({ type: 'done', event })
  },
  lost() {
    say({ type: 'lost', address: server.address })
  },
  left() {
    if (asked) answer(asked.question.cancelButton)
    say({ type: 'left', address: server.address })
  },
})

parentPort!.on('message', (message: ToWorker) => {
  switch (message.type) {
    case 'tell': {
      const { told, picture } = message
      server.tell(...shown.withoutKnown(told, picture ? Buffer.from(picture, 'base64') : undefined))
      return
    }
    case 'end':
      server.tell({ type: 'ended' })
      return
    case 'state':
      own?.setState(message.state).catch(() => {})
      return
    case 'ask':
      asked = message
      showQuestion(message)
  }
})

say({ type: 'port', port: await server.open(setup.port) })
if (own) {
  void own.ended.then(() => {
    own = undefined
  })
  own.show(server.address).catch(() => say({ type: 'address', address: server.address }))
} else say({ type: 'address', address: server.address })
