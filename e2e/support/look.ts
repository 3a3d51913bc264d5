/*
 * Drives the application through steps given as words and ends with a picture of its window.
 * `look()` parses every word before anything starts, takes from them what the start itself needs,
 * and then hands the steps in order to `act()`. Steps that name a text go through `find()`, which
 * searches the pages that `openPages()` reports. Steps that act on the window are followed by
 * `settle()`, so the next step or picture meets it at rest.
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator, Page } from 'playwright-core'
import { type Application, startApplication } from './application.ts'
import { takePicture } from './picture.ts'

const HELP = `npm run look -- [steps] out.png

Starts the application with data of its own and writes a picture of its window. Steps run in order:
  project:<folder>   open this folder (without it there is none)
  as:newcomer        a first run, with the welcome
  agent:<file.json>  an agent that plays this script (src/main/agent/drivers/scripted.ts)
  size:<W>x<H>       the window's size
  click:<text>       what carries this text, name or placeholder; also double:<text> and right:<text>
  type:<text>        into what has the keyboard
  press:<key>        Enter, Escape, Control+K, …
  wait:<ms>          or wait:<text> until it is seen
  shot:<file.png>    a picture on the way`

/** Does the steps and takes the picture. */
export async function look(words: string[]): Promise<void> {
  const out = words.at(-1)
  // No words at all is a question for help and exits with 0; words that don't end in a picture are
  // a mistake and exit with 1.
  if (!out?.endsWith('.png')) {
    console.log(HELP)
    process.exitCode = words.length === 0 ? 0 : 1
    return
  }
  const steps = words.slice(0, -1).map(word => {
    // Splits at the first colon, since `\w+` can't cross one: `wait:Saved: 3` gives `wait` and
    // `Saved: 3`. An empty value passes, a missing colon doesn't.
    const [, verb, value] = /^(\w+):(.*)$/s.exec(word) ?? []
    if (!verb || value === undefined) throw new Error(`"${word}" is no step.\n\n${HELP}`)
    return { verb, value }
  })
  const project = steps.find(({ verb }) => verb === 'project')?.value
  if (project) mkdirSync(project, { recursive: true })
  const isNewcomer = steps.some(({ verb, value }) => verb === 'as' && value === 'newcomer')
  const script = steps.find(({ verb }) => verb === 'agent')?.value
  const env = script ? { CORVANA_SCRIPTED_AGENT: path.resolve(script) } : undefined
  const application = startApplication({ env, guest: !isNewcomer, project })
  try {
    const page = await application.window()
    await page.waitForLoadState()
    // The loading screen is a state like any other, but nobody means it when they name none.
    const loading = page.getByRole('status', { name: /^Restoring your / })
    // Resolves at once when no such status is there. One that stays for ten seconds doesn't end
    // the run; the steps go on regardless.
    await loading.waitFor({ state: 'hidden', timeout: 10_000 }).catch(() => {})
    await settle(application)
    for (const step of steps) await act(application, step.verb, step.value)
    await picture(application, out)
  } finally {
    // Printed after a failed step too, where the output may tell why.
    if (application.output.trim()) console.log(application.output.trim())
    await application.dispose()
  }
}

async function picture(application: Application, file: string): Promise<void> {
  mkdirSync(path.dirname(path.resolve(file)), { recursive: true })
  await takePicture(application, file)
  console.log(`Written: ${file}`)
}

async function act(application: Application, verb: string, value: string): Promise<void> {
  switch (verb) {
    // The start has already used these, so here they must only not count as unknown.
    case 'agent':
    case 'as':
    case 'project':
      return
    case 'size': {
      // `size:1200` leaves the height undefined and gives 1200 by 800.
      const [width = 1400, height = 800] = value.split('x').map(Number)
      await application.main(
        ({ BrowserWindow }, size) =>
          BrowserWindow.getAllWindows()
            .find(one => !one.getParentWindow())
            ?.setSize(...size),
        [width, height] as [number, number],
      )
      break
    }
    case 'click':
      await (await find(application, value)).click()
      break
    case 'double':
      await (await find(application, value)).dblclick()
      break
    case 'right':
      await (await find(application, value)).click({ button: 'right' })
      break
    case 'type':
      await (await application.window()).keyboard.type(value)
      break
    case 'press':
      await (await application.window()).keyboard.press(value)
      break
    case 'wait':
      // Digits alone are milliseconds, so a text such as `42` can't be waited for.
      if (/^\d+$/.test(value)) await sleep(Number(value))
      else await find(application, value)
      return
    case 'shot':
      return picture(application, value)
    default:
      throw new Error(`"${verb}" is no step.\n\n${HELP}`)
  }
  await settle(application)
}

/** Animations and what a step set going get a moment; a picture of half a menu helps nobody. */
async function settle(application: Application): Promise<void> {
  await sleep(300)
  // Does nothing there, but its answer comes only once the main process has got round to it.
  await application.main(() => undefined)
}

/** The pages of open windows and views, the uppermost first. */
async function openPages(application: Application): Promise<Page[]> {
  // The focused window comes first, and each window's own page before the views in it.
  const shown = await application.main(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()
      .filter(window => window.isVisible())
      .sort((one, other) => Number(other.isFocused()) - Number(one.isFocused()))
      .flatMap(window => [
        window.webContents.getURL(),
        ...(window.contentView.children as Electron.WebContentsView[]).map(view =>
          view.webContents?.getURL(),
        ),
      ])
      .filter(Boolean),
  )
  const pages = await application.pages()
  // The desktop host writes the application's own addresses differently, but ends them the same.
  const tail = (address: string) => address.replace(/^\w+:\/\/(app\.localhost)?/, '')
  // An address without a page drops out, as `flatMap` flattens `[]` to nothing.
  return shown.flatMap(address => pages.find(page => tail(page.url()) === tail(address)) ?? [])
}

async function find(application: Application, text: string): Promise<Locator> {
  // Asks for the open pages anew each round, because a click may have just opened a window.
  for (const end = Date.now() + 5000; ; await sleep(50)) {
    for (const page of await openPages(application)) {
      // Exact matches go first, so `Save` finds that button before `Save as`. This holds within
      // one page: a loose match in an earlier page still beats an exact one in a later page.
      for (const exact of [true, false]) {
        const candidates = [
          page.getByRole('button', { name: text, exact }),
          page.getByText(text, { exact }),
          page.getByLabel(text, { exact }),
          page.getByPlaceholder(text, { exact }),
          page.getByTitle(text, { exact }),
        ]
        for (const candidate of candidates) {
          // A panel that waits beside the window has the same names as what is in it.
          const seen = candidate
            .filter({ visible: true })
            .and(page.locator(':not([inert], [inert] *)'))
            .first()
          // `count()` answers at once instead of waiting, which lets the other candidates have
          // their turn.
          if ((await seen.count()) > 0) return seen
        }
      }
    }
    if (Date.now() > end) throw new Error(`Nothing shows "${text}".`)
  }
}
