/*
 * Puts `watchFields` into new documents, in a script world of its own, where it notices a select
 * or input whose picker has opened. It describes the field as JSON through the `ASK` binding; the
 * handler here closes the browser's picker, asks through `pickers` and evaluates `ANSWER` in the
 * context that asked. Between the two calls the frame remembers the field in `asking` and reports
 * no other, so every question has to be followed by an answer, even an empty one.
 */
import type { DevToolsSession } from '../devtools-pipe.ts'
import type { FieldQuestion, MenuEntry } from './messages.ts'

/**
 * The binding and the script must name the same world, or the script would not find the function
 * it calls.
 */
const WORLD = 'corvana-viewer'
const ASK = '__corvanaAsk'
const ANSWER = '__corvanaAnswer'

/** A field that has opened its list, its calendar or its colours, and where it lies in its page, if that is known. */
interface OpenField {
  place?: { x: number; y: number }
  choices?: { label: string; isHeading: boolean; isChosen: boolean; isEnabled: boolean }[]
  field: FieldQuestion
}

interface Pickers {
  choose(place: OpenField['place'], entries: MenuEntry[]): Promise<number | undefined>
  fill(place: OpenField['place'], field: FieldQuestion): Promise<string | undefined>
}

/** The browser opens the pickers of fields in windows of their own, which no picture shows. The viewer shows its own. */
export function followFields(session: DevToolsSession, pickers: Pickers): void {
  session.on('Runtime.bindingCalled', async ({ name, payload, executionContextId: contextId }) => {
    if (name !== ASK) return
    const leave = { key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 27 }
    for (const type of ['rawKeyDown', 'keyUp']) session.tell('Input.dispatchKeyEvent', { type, ...leave })
    const { place, choices, field }: OpenField = JSON.parse(payload)
    const answer = choices
      ? await pickers.choose(place, choices.map(entryOf))
      : await pickers.fill(place, field)
    // No choice is sent as null, which frees the frame for its next question. JSON also puts
    // quotes around text, so it arrives as a string and not as code.
    const expression = `${ANSWER}(${JSON.stringify(answer ?? null)})`
    session.tell('Runtime.evaluate', { contextId, expression })
  })
  session.tell('Runtime.addBinding', { name: ASK, executionContextName: WORLD })
  session.tell('Page.addScriptToEvaluateOnNewDocument', {
    source: `(${watchFields})('${ASK}', '${ANSWER}')`,
    worldName: WORLD,
  })
}

/**
 * The number is the row's place in the list, headings included: a group with two options gives 0,
 * 1 and 2. The answer finds its row by the same count in `rowsOf`.
 */
const entryOf = (
  { label, isHeading, isChosen, isEnabled }: NonNullable<OpenField['choices']>[number],
  id: number,
): MenuEntry => ({
  id,
  label,
  keys: '',
  enabled: isEnabled && !isHeading,
  checked: isChosen,
  isSeparator: false,
  pastes: false,
})

/** Runs in every frame, as text. */
function watchFields(ask: string, answer: string): void {
  const scope = window as unknown as Record<string, (value: never) => void>
  let asking: HTMLSelectElement | HTMLInputElement | undefined
  const rowsOf = (field: HTMLSelectElement) =>
    [...field.querySelectorAll('option, optgroup')] as (HTMLOptionElement | HTMLOptGroupElement)[]

  const look = (event: Event) => {
    if (!event.isTrusted) return
    // Read right away, because the path is empty once the event has been delivered. It also
    // reaches a field inside an open shadow tree, which `document.querySelector` does not find.
    const [pressed] = event.composedPath()
    // It opens after all have heard of the event, and may belong to the button that was pressed.
    setTimeout(() => {
      const isOpen = pressed instanceof Element && pressed.matches(':is(select, input):open')
      const found = isOpen ? pressed : document.querySelector(':is(select, input):open')
      // One click is several events.
      if (asking || !(found instanceof HTMLSelectElement || found instanceof HTMLInputElement)) return
      asking = found
      const { left, bottom } = found.getBoundingClientRect()
      const choices =
        found instanceof HTMLSelectElement
          ? rowsOf(found).map(row => ({
              label: row.label,
              isHeading: row instanceof HTMLOptGroupElement,
              isChosen: row instanceof HTMLOptionElement && row.selected,
              isEnabled: !row.disabled && !row.parentElement?.matches('optgroup:disabled'),
            }))
          : undefined
      const { type, value } = found
      const { min = '', max = '', step = '' } = found as Partial<HTMLInputElement>
      // The rectangle counts from the frame's own corner, so it is a place in the page only for
      // the top frame.
      const place = window === window.top ? { x: left, y: bottom } : undefined
      const field = {
        type,
        value,
        min,
        max,
        step,
        label: found.ariaLabel || found.labels?.[0]?.textContent?.trim() || type,
      }
      scope[ask]!(JSON.stringify({ place, choices, field }) as never)
    })
  }
  // Captured at the window, before handlers further down can stop the event.
  for (const name of ['mousedown', 'click', 'keydown']) addEventListener(name, look, true)

  scope[answer] = (value: number | string | null) => {
    const field = asking
    asking = undefined
    if (!field || value === null) return
    if (field instanceof HTMLSelectElement) {
      const row = rowsOf(field)[value as number]
      // A heading, a row that is gone or one already selected changes nothing, and the page hears
      // no event.
      if (!(row instanceof HTMLOptionElement) || row.selected) return
      row.selected = true
    } else {
      if (field.value === value) return
      field.value = value as string
    }
    // Setting a value from a script fires no events, so the page would not notice the change
    // without these.
    for (const name of ['input', 'change']) field.dispatchEvent(new Event(name, { bubbles: true }))
  }
}
