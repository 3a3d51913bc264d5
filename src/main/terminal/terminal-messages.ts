/*
 * Connects the terminal channels of the pages with one shared TerminalProcesses. Each channel
 * names a schema for its payload; spawn and restart answer with a session, while writes, sizes,
 * drawn counts and kills go by terminal id alone. Each page's contents get one TerminalPage at
 * their first spawn or restart, which carries output and exits back to them.
 */
import { app, type WebContents } from 'electron'
import { z } from 'zod'
import { IPC_CHANNELS } from '../../shared/ipc-channels.ts'
import { TERMINAL_LAYOUT_LIMITS } from '../../shared/terminal-layout.ts'
import { setKeyboardInTerminal } from '../../shared/workspace-shortcuts.ts'
import { UserError } from '../base/user-error.ts'
import { answerRequest, pushToPage, receiveMessage } from '../windows/window-messages.ts'
import { type TerminalPage, TerminalProcesses } from './terminal-processes.ts'

const id = z.string().min(1).max(TERMINAL_LAYOUT_LIMITS.idLength)
const size = z.int().positive()
const startSchema = z.object({ columns: size.optional(), id, rows: size.optional() })

const processes = new TerminalProcesses()
const pages = new WeakMap<WebContents, TerminalPage>()

const tellScreenReader = (contents: WebContents) =>
  pushToPage(contents, IPC_CHANNELS.TERMINAL_SCREEN_READER, app.accessibilitySupportEnabled)

function terminalPage(contents: WebContents): TerminalPage {
  // The same contents must get the same object: pageLeft and killAll compare pages by identity,
  // and a second one would also register the listeners twice.
  const known = pages.get(contents)
  if (known) return known
  const page: TerminalPage = {
    data: (id, data) => pushToPage(contents, IPC_CHANNELS.TERMINAL_DATA, { data, id }),
    exit: (id, exit) => pushToPage(contents, IPC_CHANNELS.TERMINAL_EXIT, { ...exit, id }),
    isGone: () => contents.isDestroyed(),
  }
  pages.set(contents, page)
  const tell = () => tellScreenReader(contents)
  app.on('accessibility-support-changed', tell)
  // A reload keeps the shells running: pageLeft only stops the count of undrawn characters, and a
  // later spawn with the same id takes the running shell up again.
  contents.on('did-navigate', () => {
    setKeyboardInTerminal(false)
    processes.pageLeft(page)
  })
  contents.once('destroyed', () => {
    // The application outlives the contents, so this listener would otherwise stay and hold on to
    // them.
    app.off('accessibility-support-changed', tell)
    setKeyboardInTerminal(false)
    processes.killAll(page)
  })
  return page
}

/** The pages' terminals. Their shells end with the page, with its window and with the application. */
export function registerTerminalMessages(): void {
  const start = (operation: 'restart' | 'spawn') => ({
    payload: startSchema,
    refuse: () => {
      throw new UserError(`Invalid terminal ${operation} payload.`)
    },
  })
  answerRequest(IPC_CHANNELS.TERMINAL_SPAWN, start('spawn'), (request, sender) => {
    tellScreenReader(sender)
    return processes.spawn(request, terminalPage(sender))
  })
  answerRequest(IPC_CHANNELS.TERMINAL_RESTART, start('restart'), (request, sender) =>
    processes.restart(request, terminalPage(sender)),
  )
  receiveMessage(
    IPC_CHANNELS.TERMINAL_WRITE,
    { payload: z.object({ data: z.string(), id }) },
    ({ data, id }) => processes.write(id, data),
  )
  receiveMessage(
    IPC_CHANNELS.TERMINAL_RESIZE,
    { payload: z.object({ columns: size, id, rows: size }) },
    ({ columns, id, rows }) => processes.resize(id, columns, rows),
  )
  receiveMessage(
    IPC_CHANNELS.TERMINAL_DRAWN,
    { payload: z.object({ characters: z.int().positive(), id }) },
    ({ characters, id }) => processes.drawn(id, characters),
  )
  receiveMessage(IPC_CHANNELS.TERMINAL_KILL, { payload: id }, id => processes.kill(id))
  receiveMessage(IPC_CHANNELS.TERMINAL_KEYBOARD, { payload: z.boolean() }, setKeyboardInTerminal)

  // Without a page, killAll also clears the generations, so a start that is still under way no
  // longer finds its number and starts nothing.
  app.on('window-all-closed', () => processes.killAll())
  process.once('exit', () => processes.killAll())
}
