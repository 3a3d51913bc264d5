import { BrowserWindow } from 'electron'
import type { BrowserLoginQuestion } from '../../shared/browser-records.ts'
import { trustedRendererUrl } from '../windows/app-page.ts'
import { appPagePreferences } from '../windows/app-page-preferences.ts'
import { registerAppWindow } from '../windows/app-windows.ts'
import { installNavigationGuard } from '../windows/navigation-guard.ts'
import { type Login, PageLogin } from './page-login.ts'

const SIZE = { width: 400, height: 340 }

/** By the name under which the question's page answers. */
const questions = new Map<string, (login?: Login) => void>()

/** False when no popup has asked under that name. */
export function answerPopupLogin(name: string, login?: Login): boolean {
  const answer = questions.get(name)
  answer?.(login)
  return answer !== undefined
}

/**
 * A popup shows nothing but its page, so the question for a name and a password comes in a small window over it. `show`
 * makes the popup seen, which otherwise waits for its page.
 */
export function askForPopupLogins(popup: BrowserWindow, show: () => void): void {
  const page = popup.webContents
  const name = `popup-${page.id}`
  const login = new PageLogin()
  let dialog: BrowserWindow | undefined
  const close = () => {
    questions.delete(name)
    const closing = dialog
    dialog = undefined
    closing?.destroy()
  }
  const leave = () => {
    close()
    login.leave()
  }

  page.on('login', (event, details, site, answer) => {
    event.preventDefault()
    login.ask(details, site, answer)
    if (!login.question || dialog) return
    questions.set(name, given => {
      close()
      login.answer(given)
    })
    show()
    dialog = openQuestion(popup, name, login.question)
    // By the user, without an answer.
    dialog.once('closed', () => answerPopupLogin(name))
  })
  page.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
    if (isMainFrame && !isSameDocument) leave()
  })
  popup.once('closed', leave)
}

function openQuestion(popup: BrowserWindow, name: string, question: BrowserLoginQuestion): BrowserWindow {
  const window = new BrowserWindow({
    ...SIZE,
    autoHideMenuBar: true,
    minimizable: false,
    // A modal window would take the focus from whoever works beside a test run.
    modal: process.env.CORVANA_E2E_BACKGROUND !== '1',
    parent: popup,
    show: false,
    title: `Sign in to ${question.host}`,
    webPreferences: appPagePreferences(),
  })
  registerAppWindow(window, { rpc: false })
  installNavigationGuard(window, trustedRendererUrl(), false)
  window.once('ready-to-show', () => window.show())
  window.webContents.on('before-input-event', (event, { isComposing, key, type }) => {
    if (type !== 'keyDown' || key !== 'Escape' || isComposing) return
    event.preventDefault()
    window.close()
  })
  const query = new URLSearchParams({
    corvanaView: 'native-popup-login',
    name,
    question: JSON.stringify(question),
  })
  window.loadURL(`${trustedRendererUrl()}?${query}`).catch(error => {
    if (window.isDestroyed()) return
    console.error('Unable to ask for a name and a password:', error)
    window.destroy()
  })
  return window
}
