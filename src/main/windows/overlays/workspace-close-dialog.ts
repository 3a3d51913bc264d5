import { IPC_CHANNELS } from '../../../shared/ipc-channels.ts'
import {
  type WorkspaceCloseDialogAnswer,
  type WorkspaceCloseDialogRequest,
  workspaceCloseDialogAnswerSchema,
  workspaceCloseDialogRequestSchema,
} from '../../../shared/window-records.ts'
import { typingPause } from '../typing-pause.ts'
import { answerRequest } from '../window-messages.ts'
import { mainWindow, OverlayWindow, TRANSPARENT } from './overlay-window.ts'

interface Question {
  request: WorkspaceCloseDialogRequest
  answer(answer: WorkspaceCloseDialogAnswer): void
}

/** The one that the window shows or will show next. */
let question: Question | undefined

export const workspaceCloseDialog: OverlayWindow = new OverlayWindow({
  view: 'native-workspace-close-dialog',
  look: () => ({
    ...TRANSPARENT,
    title: 'Confirm action',
    modal: true,
    useContentSize: true,
    width: 448,
    height: 232,
  }),
  cancel: () => settle('cancel'),
  gone: () => settle('cancel'),
})

function settle(answer: WorkspaceCloseDialogAnswer): void {
  const answered = question
  question = undefined
  // The next question must not begin with this one, which could be answered in its place.
  workspaceCloseDialog.push(IPC_CHANNELS.WORKSPACE_CLOSE_DIALOG_REQUEST, null)
  workspaceCloseDialog.hide()
  answered?.answer(answer)
}

/** Every caller gets an answer: who can't be shown, or is replaced before being shown, gets "cancel". */
async function ask(request: WorkspaceCloseDialogRequest): Promise<WorkspaceCloseDialogAnswer> {
  if (workspaceCloseDialog.isVisible()) {
    workspaceCloseDialog.show()
    return 'cancel'
  }
  question?.answer('cancel')
  let answer: Question['answer'] = () => {}
  const answered = new Promise<WorkspaceCloseDialogAnswer>(resolve => {
    answer = resolve
  })
  const asked: Question = { request, answer }
  question = asked
  const window = await workspaceCloseDialog.ready()
  // It may have taken a while to load.
  if (request.isUnasked) await typingPause()
  if (question === asked) {
    if (window) {
      workspaceCloseDialog.push(IPC_CHANNELS.WORKSPACE_CLOSE_DIALOG_REQUEST, request)
      workspaceCloseDialog.showCentred()
    } else {
      settle('cancel')
    }
  }
  return answered
}

export function registerWorkspaceCloseDialogMessages(): void {
  answerRequest(
    IPC_CHANNELS.WORKSPACE_CLOSE_DIALOG_OPEN,
    { from: mainWindow, payload: workspaceCloseDialogRequestSchema, refuse: () => 'cancel' as const },
    ask,
  )
  answerRequest(
    IPC_CHANNELS.WORKSPACE_CLOSE_DIALOG_GET_REQUEST,
    { from: workspaceCloseDialog.current, refuse: () => null },
    () => question?.request ?? null,
  )
  answerRequest(
    IPC_CHANNELS.WORKSPACE_CLOSE_DIALOG_COMPLETE,
    { from: workspaceCloseDialog.current, payload: workspaceCloseDialogAnswerSchema },
    answer => {
      // The second click of a double click must not answer the next question, which isn't shown yet.
      if (workspaceCloseDialog.isVisible()) settle(answer)
    },
  )
}
