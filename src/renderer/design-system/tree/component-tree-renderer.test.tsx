/*
 * Draws whole trees into a real DOM and works them as a person would, by typing and clicking, then
 * looks at the page and at the state reported last. Each test gets a fresh container and React
 * root, and `draw` may be called several times in one test to mount a tree anew. Only the reading
 * of stored tab data is replaced; token changes go through the real `emitDesignSystemTokens`.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { parseComponentTree } from '../../../shared/design-system/component-tree.ts'
import type { WorkspaceTab } from '../../../shared/workspace-record.ts'
import { emitDesignSystemTokens } from '../design-tokens.ts'
import { ComponentTreeRenderer } from './ComponentTreeRenderer.tsx'

/**
 * Vitest moves `vi.mock` above the imports, so what its factory uses has to be hoisted too.
 */
const stored = vi.hoisted(() => ({ readTabData: vi.fn() }))
vi.mock('../../base/ipc.ts', () => ({ ipc: { client: { canvasStorage: stored } } }))

let page: HTMLElement
let root: Root
/**
 * The whole state from the latest change, not a list of changes.
 */
let output: Record<string, unknown>

beforeEach(() => {
  // Without this flag React warns that the environment doesn't support `act`.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // React logs the errors that a boundary catches, and one test causes one on purpose.
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  page = document.body.appendChild(document.createElement('div'))
  root = createRoot(page)
  output = {}
})

afterEach(() => {
  // Unmounted before its container goes, so that effects are cleaned up while the page still
  // stands.
  act(() => root.unmount())
  page.remove()
  vi.restoreAllMocks()
})

const task = { id: 'colours', kind: 'design-system', projectId: 'p', title: 'Colours' } as WorkspaceTab

/**
 * The random key makes each call a new mount. Otherwise the initial state, which is read once,
 * would be ignored the second time, and a boundary that had failed would go on showing its
 * message.
 */
async function draw(tree: object, { state, tabs = [] }: { state?: object; tabs?: WorkspaceTab[] } = {}) {
  await act(async () =>
    root.render(
      <ComponentTreeRenderer
        key={Math.random()}
        initialInteractionState={state && JSON.stringify(state)}
        tabId="colours"
        tree={parseComponentTree(tree)!}
        workspaceTabs={tabs}
        onOutputChange={next => {
          output = next
        }}
      />,
    ),
  )
}

const find = <Kind extends HTMLElement>(selector: string) => page.querySelector<Kind>(selector)!

function type(field: HTMLInputElement | HTMLTextAreaElement, text: string) {
  // React puts its own `value` property on the element to track changes. Writing through the
  // prototype's setter goes past it, so the event that follows is seen as a real change.
  const write = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!
  act(() => {
    write.call(field, text)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
}

/**
 * Only the first field has a name, padded with blanks to show that it is trimmed; the others are
 * known by their place, counted from zero.
 */
const form = {
  type: 'Card',
  children: [
    { type: 'Input', id: ' email ', text: 'never shown' },
    { type: 'Textarea' },
    { type: 'Checkbox' },
    { type: 'Button', text: 'Send', children: [' now'] },
  ],
}

test('what people do is told under the names of the nodes, and stands again when it is drawn anew', async () => {
  await draw(form)
  expect(page.textContent).toBe('Send now')
  type(find('input'), 'a@b.c')
  type(find('textarea'), 'Hi')
  act(() => find('[role=checkbox]').click())
  act(() => find('[data-slot=button]').click())
  // The button is the fourth child, hence `root.3`. The click on the checkbox records its value
  // but isn't an action.
  expect(output).toEqual({ email: 'a@b.c', lastAction: 'root.3', 'root.1': 'Hi', 'root.2': true })

  await draw(form, { state: output })
  expect(find<HTMLInputElement>('input').value).toBe('a@b.c')
  expect(find<HTMLTextAreaElement>('textarea').value).toBe('Hi')
  expect(find('[role=checkbox]').getAttribute('aria-checked')).toBe('true')

  // Of another kind than the control takes.
  await draw(form, { state: { 'root.1': 5, 'root.2': 'yes' } })
  // A number becomes empty text in a text field, while a checkbox passes over anything but a
  // boolean and stays as the tree wrote it.
  expect(find<HTMLTextAreaElement>('textarea').value).toBe('')
  expect(find('[role=checkbox]').getAttribute('aria-checked')).toBe('false')
})

test('two nodes of one name share what is typed', async () => {
  const twin = { type: 'Input', id: 'twin' }
  await draw({ type: 'Card', children: [twin, twin] })
  // Both nodes have the key `twin`, so one recorded value feeds both fields.
  type(find('input'), 'both')
  expect([...page.querySelectorAll('input')].map(({ value }) => value)).toEqual(['both', 'both'])
})

test('parts that do not fit together give a sentence, and the next tree is drawn', async () => {
  // A tab trigger throws outside of `Tabs`, which the boundary turns into the message.
  await draw({ type: 'TabsTrigger', props: { value: 'a' } })
  expect(find('[role=alert]').textContent).toContain("can't be shown")
  await draw({ type: 'Button', props: { asChild: true }, children: ['One', 'two'] })
  expect(page.textContent).toBe('Onetwo')
})

test('ids stay within their tree, and nothing takes the keyboard', async () => {
  const field = {
    type: 'Field',
    children: [
      { type: 'Label', props: { htmlFor: 'email' } },
      { type: 'Input', props: { id: 'email', autoFocus: true } },
    ],
  }
  await draw(field)
  const { id } = find('input')
  // At least one character and a dash come before the name: the scope that the renderer takes from
  // `useId`.
  expect(id).toMatch(/.-email$/)
  expect(find('label').getAttribute('for')).toBe(id)
  expect(document.activeElement).toBe(document.body)
})

test('the colours are those of the Task, from when they are read until they change', async () => {
  const colour = () => find('[style]').style.getPropertyValue('--primary')
  // Holds the answer back, so that the test decides when the stored tokens arrive.
  let answer: (stored: unknown) => void = () => undefined
  stored.readTabData.mockImplementation(() => new Promise(resolve => (answer = resolve)))
  await draw(form)
  expect(colour()).toBe('oklch(0.52 0.13 144.17)')
  // Without the Task among the tabs there is nothing to read, and the default colour stands.
  expect(stored.readTabData).not.toHaveBeenCalled()

  await draw(form, { tabs: [task] })
  // Tokens of another Task in the same project are passed over.
  act(() => emitDesignSystemTokens('p', 'another', { primary: 'blue' }))
  expect(colour()).toBe('oklch(0.52 0.13 144.17)')
  act(() => emitDesignSystemTokens('p', 'colours', { primary: 'red' }))
  expect(colour()).toBe('red')
  // The answer was on its way when the colour changed.
  await act(async () => answer({ data: {} }))
  // The late answer holds no tokens and must not put the default back over the newer red.
  expect(colour()).toBe('red')
})
