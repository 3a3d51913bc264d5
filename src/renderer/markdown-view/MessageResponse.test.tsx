/*
 * Draws Markdown through MessageResponse with a real React root and reads the resulting DOM. The
 * drawing helper mounts under flushSync, so a test can query the page on the next line without
 * waiting. Tests that compare two states of one answer use the returned function to render again
 * into the same root, and the others take just the page. Two tests replace performance.now to
 * steer the reading time, and the last group measures processor time on very large texts.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { showWorkspace, workspaceFromRecord } from '../workspace/workspace-store.ts'
import { mayLoadPictures } from './draw-diagram.ts'
import { MessageResponse } from './MessageResponse.tsx'

// A formula shows its source until the kit has come, which may be in the middle of a test. What stands in it stays the same.
vi.mock('katex', () => ({ default: { renderToString: (source: string) => source } }))

/**
 * The workspace is set before the first render, since relative links are resolved against its
 * root: notes.md becomes /atlas/notes.md. The page is never attached to the document.
 */
function drawAgain(markdown: string, props = {}) {
  showWorkspace(workspaceFromRecord('project', '/atlas', null))
  const page = document.createElement('div')
  const root = createRoot(page)
  // Formulas and code load their kits, and would be drawn again when there is no document any more.
  onTestFinished(() => flushSync(() => root.unmount()))
  // Only the props change between calls. The root is the same, so React updates the elements that
  // are there instead of starting afresh.
  const again = (props: object) =>
    flushSync(() => root.render(<MessageResponse {...props}>{markdown}</MessageResponse>))
  again(props)
  return { again, page }
}
const draw = (markdown: string, props = {}): Element => drawAgain(markdown, props).page
/**
 * Reads the attribute as it was written, because the href property would give an address the DOM
 * has already resolved.
 */
const linksOf = (page: Element) => [...page.querySelectorAll('a')].map(link => link.getAttribute('href'))

test('links to files are found in every form that agents write', () => {
  const page = draw(
    'See [plan](/atlas/My Notes (old)/plan.md "The plan"), [`b.md`](/a b/b.md), [c](notes.md:4), ![x](/a b.png).',
  )
  expect(linksOf(page)).toEqual([
    'file:///atlas/My%20Notes%20(old)/plan.md',
    'file:///a%20b/b.md',
    'file:///atlas/notes.md',
  ])
  // A picture whose path has a bare space is no valid Markdown image, and the link rules leave it
  // as it was typed.
  expect(page.textContent).toContain('![x](/a b.png)')
  // String.raw keeps the backslashes of the first path. In the second, the colon after the drive
  // stays while the line number :7 is dropped from the address.
  const windows = String.raw`[plan](C:\My Notes\plan.md) and [b](C:/atlas/b.md:7)`
  expect(linksOf(draw(windows))).toEqual(['file:///C:/My%20Notes/plan.md', 'file:///C:/atlas/b.md'])
})

test('what is selected in an answer stays selected when it ends', () => {
  const { again, page } = drawAgain('Some **bold** words.\n\nThe end.', { isStreaming: true })
  // A selection hangs on text nodes, so the test holds on to the first one. The check after the
  // second render is for that very node: a new node with equal text would fail.
  const words = document.createTreeWalker(page, NodeFilter.SHOW_TEXT)
  const first = words.nextNode()
  expect(first?.textContent).toMatch(/^Some/)
  again({ isStreaming: false })
  expect(page.contains(first)).toBe(true)
})

test('HTML does nothing but look, and unknown elements are text', () => {
  const page = draw(
    '<b onclick="steal()">bold</b> <script>steal()</script><style>*{}</style> a Promise<User> [x](javascript:steal())',
  )
  expect(page.querySelector('script, style, [onclick], [href^="javascript"]')).toBeNull()
  expect(page.querySelector('b')?.textContent).toBe('bold')
  expect(page.textContent).toContain('a Promise<User>')
  // The same kind of tag that is drawn bold above stays literal text once hasHtml is off.
  expect(draw('Keep <b>this</b>', { hasHtml: false }).textContent).toBe('Keep <b>this</b>')
  // The two paragraphs run together because textContent puts nothing between blocks. What matters
  // is that the text after “<y” is still there.
  expect(draw('Only if x <y, or so.\n\nThe end.').textContent).toBe('Only if x <y, or so.The end.')
})

test('what is nested too deep to be drawn is there as it was written', () => {
  // React reports an error that a boundary catches on the console, which would flood the output
  // here.
  vi.spyOn(console, 'error').mockReturnValue()
  for (const mark of ['> ', '- ', '<b>']) {
    const text = `${mark.repeat(5000)}end`
    // Markdown that was parsed would have lost its marks, so equal text shows that the plain
    // fallback was drawn.
    expect(draw(text).textContent).toBe(text)
  }
})

test('a visualisation shows in the place of its marker, and only whole', () => {
  // A marker is a name and a JSON object between private-use characters. A text that breaks off
  // before the closing one counts as incomplete, while a whole marker with a path that is not
  // accepted counts as unavailable.
  const marker = (fields: object) => `\uE200visualize\uE202${JSON.stringify(fields)}\uE201`
  const page = draw(marker({ path: '/atlas/a_b_c.html', title: 'Sales' }))
  expect(page.querySelector('[data-visualization-preview]')?.textContent).toContain('Sales')
  expect(draw('\uE200vis').textContent).toBe('Visualization reference incomplete…')
  expect(draw(marker({ path: '/atlas/a.pdf' })).textContent).toBe('Visualization reference unavailable.')
})

test('formulas are set in all the marks that models use, and in no code', () => {
  // The piece in backticks is an ordinary string, because an escaped backtick inside String.raw
  // would keep its backslash.
  const page = draw(
    String.raw`So \(a^2\) and $$b^2$$ but ` +
      '`\\(c\\)`' +
      String.raw`.

\[
  \frac{1}{2}
\]

$$d^2$$

Five $ and ten $.`,
  )
  // With the mocked kit a formula's text is its source. The class tells the formulas on lines of
  // their own from those within a sentence, and the full list also proves that the lone dollars
  // made no span.
  expect([...page.querySelectorAll('span')].map(formula => [formula.className, formula.textContent])).toEqual(
    [
      ['', 'a^2'],
      ['', 'b^2'],
      ['chat-formula', '\\frac{1}{2}'],
      ['chat-formula', 'd^2'],
    ],
  )
  expect(page.querySelector('code')?.textContent).toBe('\\(c\\)')
  expect(page.textContent).toContain('Five $ and ten $.')
})

// Each row gives a text and the formulas expected in it, in order. An empty list means that every
// dollar is plain text.
test.each([
  ['So $a^2 + b^2$, the $n$th $x$-axis', ['a^2 + b^2', 'n', 'x']],
  ['between $5 and $10, or $5-$10 a month', []],
  ['it costs $5, and $x$ stays', ['x']],
  ['$HOME/$USER, US$5 or A$6, $(a)-$(b)', []],
  ['https://example.com/?$top=5&$skip=6', []],
  [String.raw`\$5 and \$6$`, []],
])('a dollar begins a formula only where one is meant: %s', (text, formulas) => {
  const page = draw(text)
  const found = [...page.querySelectorAll('span')].map(({ textContent }) => textContent)
  expect(found).toEqual(formulas)
  // Without formulas nothing may go missing except the backslashes, which Markdown drops when it
  // reads an escape: \$5 shows as $5.
  if (formulas.length === 0) expect(page.textContent).toBe(text.replaceAll('\\', ''))
})

test('code is there to the letter', () => {
  // The blank line, the double space before the line break and the indentation are what a Markdown
  // parser or HTML would most easily change.
  const code = 'if (a < b) {\n\n  return "x"  \n}'
  expect(draw(`\`\`\`\n${code}\n\`\`\``).querySelector('pre')?.textContent).toBe(code)
})

test.each([
  ['a diagram with a picture', 'flowchart LR\nA@{ img: "https://example.com/?secret" }', true],
  ['markup in a label', 'flowchart LR\nA["<img src=//example.com>"]', true],
  ['encoded markup', 'flowchart LR\nA["#60;img src=https:example.com#62;"]', true],
  ['a style', 'flowchart LR\nstyle A fill:url(https://example.com)', true],
  [
    'colours, links and line breaks',
    'flowchart LR\nA["a<br>b\\nc"] --> B\nstyle A fill:#fff;\nclick A "https://example.com"',
    false,
  ],
])('a drawing asks nobody by itself: %s', (_, source, mayLoad) => {
  // Only the source is examined and nothing is drawn. A hex colour, a line break or the target of
  // a click must not count as loading, or harmless diagrams would be held back too.
  expect(mayLoadPictures(source)).toBe(mayLoad)
})

test('a picture of the web waits for a click', () => {
  const page = draw('![Chart](https://example.com/chart.png?secret=1)')
  expect(page.querySelector('img')).toBeNull()
  expect(page.textContent).toContain('example.com')
  // React listens on the root's container, which is the page itself, so the click is heard outside
  // the document. flushSync has the picture in place before the next line looks for it.
  flushSync(() => page.querySelector('button')!.click())
  expect(page.querySelector('img')?.src).toBe('https://example.com/chart.png?secret=1')
})

test('a machine that stands still for a moment takes no marks from a short answer', () => {
  let now = 0
  // Each look at the clock moves it on by a full second, as if the machine had stalled between any
  // two steps.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000))
  onTestFinished(() => void clock.mockRestore())
  expect(draw('**One**\n\n**Two**\n\n**Three**').querySelectorAll('strong')).toHaveLength(3)
})

test('a long answer is read to its end, what takes too long in one go a moment later', async () => {
  let now = 0
  // At 30 ms a look, the time for one go runs out before all 30 blocks are read. Those left over
  // show their asterisks until a later drawing parses them, which is why the count is awaited at
  // the end.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 30))
  onTestFinished(() => void clock.mockRestore())
  const page = draw(`**Words** ${'and more '.repeat(100)}\n\n`.repeat(30))
  const readCount = () => page.querySelectorAll('strong').length
  expect(readCount()).toBeLessThan(30)
  expect(page.textContent).toContain('**Words**')
  await vi.waitFor(() => expect(readCount()).toBe(30))
})

// These inputs make a parser slow when its work grows faster than the text. In the nested list the
// indentation alone comes to about four million characters, as level n has 2n spaces.
test.each([
  ['formulas that never end', '\\['.repeat(50_000)],
  ['dollars that end nothing', '$a '.repeat(50_000)],
  [
    'lists in each other',
    Array.from({ length: 2000 }, (_, depth) => `${'  '.repeat(depth)}- item`).join('\n'),
  ],
  ['emphasis that never ends', '*a_ '.repeat(25_000)],
  ['links that never end', '[a]('.repeat(30_000)],
  ['a table of a hundred thousand cells', `${'|a'.repeat(300)}\n${'|-'.repeat(300)}\n`.repeat(300)],
  ['many small tables', '|a|a|\n|-|-|\n|b|b|\n\n'.repeat(10_000)],
  ['a long piece of code', `\`\`\`ts\n${'const a = 1\n'.repeat(30_000)}\`\`\``],
])('a long answer is there at once: %s', (_, text) => {
  // The processor's time: others may have the machine meanwhile.
  const start = process.cpuUsage()
  // Some of these may end up as plain text, so the only demand on the content is that there is
  // some.
  expect(draw(text).textContent).not.toBe('')
  const { system, user } = process.cpuUsage(start)
  // cpuUsage counts in microseconds, so the limit is 8000 ms of user and system time together.
  expect((system + user) / 1000).toBeLessThan(8000)
})
