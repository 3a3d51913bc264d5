/*
 * Drives the real application through its page and checks how a Markdown note behaves while
 * somebody writes in it: title, selection, dividers, pictures, folding, outline, lists, and very
 * long notes and tables. Most tests open a file through openFile, press keys and click as a user
 * would, then compare what lines reads from the drawn blocks with what saved reads from the disk.
 * Both are polled, because drawing and saving lag behind the keys. The application handle is
 * shared, and a test gets its own files by opening a project with them at its start.
 */
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import type { Locator, Page } from 'playwright-core'
import type { EditorView } from 'prosemirror-view'
import { expect, test } from 'vitest'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()

/**
 * Goes into the folder of each openFile call, so that a text may refer to a.gif and find a picture
 * that loads.
 */
const PICTURE = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64')

/**
 * Opens a project that holds the text under the given name, picks the file in the tree, and waits
 * for the first drawn block, so that a test's first click finds a document. The returned file is
 * the path on disk that saved expects.
 */
async function openFile(name: string, text: string) {
  const { folder, page } = await shared.open({ files: { [name]: text, 'a.gif': PICTURE } })
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { name }).click()
  const editor = page.locator('.bn-editor:visible')
  await editor.locator('.bn-block-outer').first().waitFor()
  return { editor, file: path.join(folder, name), page }
}

/**
 * Reads the file afresh at each attempt, so a matcher on it waits for a save that is still to
 * come. The result has to be awaited, or the test goes on without the check.
 */
const saved = (file: string) => expect.poll(() => readFileSync(file, 'utf8'))

async function newNote(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { exact: true, name: 'New Note' }).click()
  // Nothing is typed as a name here. The poll below waits until the editor element itself has the
  // focus, because the caller sends its paste to document.activeElement.
  await page.getByRole('textbox', { name: /^Rename/ }).press('Escape')
  const editor = page.locator('.bn-editor:visible')
  await expect.poll(() => editor.evaluate(element => element === document.activeElement)).toBe(true)
  return editor
}

/**
 * Gives one string per block in document order, as type and text. The list is flat: a nested item
 * gets a line of its own without its depth. A block without inline content ends after the colon
 * and space, as in 'divider: '.
 */
const lines = (editor: Locator) =>
  editor.evaluate(element =>
    [...element.querySelectorAll<HTMLElement>('.bn-block-content')].map(
      block =>
        `${block.dataset.contentType}: ${block.querySelector('.bn-inline-content')?.textContent ?? ''}`,
    ),
  )

const shown = (editor: Locator) => expect.poll(() => lines(editor))

test('an article that is pasted into a new note names it, whatever it begins with', async () => {
  const { page } = await shared.open()
  const editor = await newNote(page)
  // The event carries its own DataTransfer, so the system's clipboard stays out of it. A browser
  // inserts nothing for an event that a script has made, so the blocks expected below have to come
  // from the editor's own paste handling.
  await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', '<h2>Costs</h2><p>Too <b>many</b>.</p>')
    const paste = new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData })
    document.activeElement!.dispatchEvent(paste)
  })
  await shown(editor).toEqual(['heading: Costs', 'paragraph: Too many.'])
  await page.getByRole('treeitem', { name: 'Costs' }).waitFor()
})

test('no key takes the title away', async () => {
  const { editor, file, page } = await openFile('Plan.md', '# Plan\n\nOne.\n\nTwo halves.\n\nThree.\n')
  await editor.getByText('Plan').click()
  // Right after the editor got the focus, its engine takes a cursor at the very beginning for the browser's own doing.
  await page.waitForTimeout(300)
  // Traced: Home stands before 'Plan', two steps down reach 'Two halves.', Shift+Home settles the
  // end of the selection at the start of that line, and four steps right add 'Two '. Delete
  // therefore leaves 'halves.' and an emptied title that is still a heading.
  await page.keyboard.press('Home')
  await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Shift+Home')
  for (let count = 0; count < 4; count++) await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('Delete')
  await shown(editor).toEqual(['heading: ', 'paragraph: halves.', 'paragraph: Three.'])
  // Both keys act on the title while it is empty, where a block is most easily turned into another
  // kind or joined away.
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Control+Alt+0')
  await expect.poll(async () => (await lines(editor))[0]).toBe('heading: ')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.type('My ')
  // Two steps have to bring back everything: one for the typed 'My ', one for the deletion across
  // blocks. Had Backspace or Control+Alt+0 left a step of its own, two would not reach the first
  // text.
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await shown(editor).toEqual([
    'heading: Plan',
    'paragraph: One.',
    'paragraph: Two halves.',
    'paragraph: Three.',
  ])
  await saved(file).toBe('# Plan\n\nOne.\n\nTwo halves.\n\nThree.\n')
})

test('select all takes the text, then the body, which a letter takes the place of', async () => {
  const { editor, file, page } = await openFile(
    'Plan.md',
    '# Plan\n\nOne.\n\n- two\n  - in it\n\n![](a.gif)\n',
  )
  await editor.getByText('One.').click()
  // Control+a widens in stages. The first press stays within the text of 'One.', so no block is
  // tinted; the second takes the four blocks below the title (paragraph, two list items, picture);
  // the third changes nothing, as the title stays out.
  await page.keyboard.press('Control+a')
  const tinted = editor.locator('.corvana-body-select-all-block')
  await expect.poll(() => tinted.count()).toBe(0)
  await page.keyboard.press('Control+a')
  await expect.poll(() => tinted.count()).toBe(4)
  await page.keyboard.press('Control+a')
  await expect.poll(() => tinted.count()).toBe(4)
  // The copy handlers run during dispatchEvent, so the DataTransfer can be read on the next line.
  const copied = await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    const copy = new ClipboardEvent('copy', { bubbles: true, cancelable: true, clipboardData })
    document.activeElement!.dispatchEvent(copy)
    return clipboardData.getData('text/plain')
  })
  // The bullet sign and the width of the indent are left open, but the inner item has to be
  // indented, and the text has to begin with 'One.', which shows that the title was not copied.
  expect(copied).toMatch(/^One\.\n\n[-*] +two\n+\s+[-*] +in it\n\n!\[/)
  await page.keyboard.type('New')
  await shown(editor).toEqual(['heading: Plan', 'paragraph: New'])
  await saved(file).toBe('# Plan\n\nNew\n')
})

test('a third hyphen makes a divider, which Enter leaves', async () => {
  const { editor, page } = await openFile('Plan.md', '# Plan\n\nOne.\n\n## Next\n')
  await editor.getByText('One.').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.keyboard.type('---')
  // The empty paragraph below the divider gives the cursor a place to stand.
  await shown(editor).toEqual([
    'heading: Plan',
    'paragraph: One.',
    'divider: ',
    'paragraph: ',
    'heading: Next',
  ])
  // One undo takes back the divider together with the third hyphen and the paragraph below, so
  // '--' is left as plain text.
  await page.keyboard.press('Control+z')
  await shown(editor).toEqual(['heading: Plan', 'paragraph: One.', 'paragraph: --', 'heading: Next'])
  // The same hyphen makes the divider again. After Backspace and Enter the cursor has to stand at
  // the start of the next heading; if Enter had made a new block, 'My ' would have gone there and
  // the last line would still be 'heading: Next'.
  await page.keyboard.type('-')
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Enter')
  await page.keyboard.type('My ')
  await expect.poll(async () => (await lines(editor)).at(-1)).toBe('heading: My Next')
})

test('a click marks a picture, which Delete then removes; in a text it takes letters', async () => {
  const { editor, page } = await openFile('Plan.md', '# Plan\n\nOne.\n\n![](a.gif)\n\nTwo.\n')
  const picture = editor.locator('img')
  // A width of 1 shows that the picture was loaded from the project's folder, so the click meets a
  // picture and not an empty place.
  await expect.poll(() => picture.evaluate(image => (image as HTMLImageElement).naturalWidth)).toBe(1)
  await picture.click({ force: true })
  // Delete must wait for this mark, or it would act on whatever was selected before the click.
  await editor.locator('.bn-block-menu-active img').waitFor()
  await page.keyboard.press('Delete')
  await shown(editor).toEqual(['heading: Plan', 'paragraph: One.', 'paragraph: Two.'])
  // With the cursor in a text again, the same key has to take one letter, 'Two.' to 'wo.', and not
  // the block.
  await editor.getByText('Two.').click()
  await page.keyboard.press('Home')
  await page.keyboard.press('Delete')
  await expect.poll(async () => (await lines(editor)).at(-1)).toBe('paragraph: wo.')
})

test('a folded section is hidden, not lost, and what is written behind it is seen', async () => {
  const text = '# Plan\n\n## Tasks\n\nOne.\n\n### Later\n\nTwo.\n\n## Next\n\nThree.\n'
  const { editor, file, page } = await openFile('Plan.md', text)
  const folds = editor.getByRole('button', { name: 'Collapse heading section' })
  await editor.getByText('Tasks').click()
  for (const key of ['End', 'Enter', 'Backspace']) await page.keyboard.press(key)
  // Enter adds a block and Backspace takes it away, which brings the count back to the seven of
  // the file. The fold buttons must match too: Tasks, Later and Next have one, the title has none.
  await shown(editor).toHaveLength(7)
  expect(await folds.count()).toBe(3)
  await editor.getByText('One.').click()
  const fold = folds.first()
  await fold.click({ force: true })
  // Folding Tasks hides all up to the next heading of the same level, so the deeper Later and its
  // 'Two.' go with it, while 'Three.' below Next stays.
  await expect.poll(() => editor.getByText('Two.').isVisible()).toBe(false)
  expect(await editor.getByText('Three.').isVisible()).toBe(true)
  // The cursor was in what is hidden now.
  await page.keyboard.type('!')
  // The cursor has to move to the end of the folded heading; otherwise the letter would land
  // unseen in 'One.'.
  await saved(file).toContain('## Tasks!\n')
  // Enter at a folded heading has to put the new heading behind the whole hidden section, after
  // 'Two.', and not between Tasks and its content.
  await page.keyboard.press('Enter')
  await page.keyboard.type('More')
  await saved(file).toContain('Two.\n\n## More\n\n## Next')
  // Backspace at the start of More would join it to the hidden 'Two.'. What is expected instead is
  // that the section opens and the text stays as it was.
  await page.keyboard.press('Home')
  await page.keyboard.press('Backspace')
  await editor.getByText('Two.').waitFor()
  await saved(file).toContain('Two.\n\n## More\n\n## Next')
})

test('the outline leads to a heading in a folded part of a long document', async () => {
  // The sections differ in length: index % 7 gives 20 to 200 repeats, and Part 90, with 90 % 7 =
  // 6, gets 200. A jump that took all sections for equally high would miss its heading.
  const parts = Array.from({ length: 120 }, (_, index) => {
    const text = `Words ${index}. `.repeat(20 + (index % 7) * 30)
    return `## Part ${index}\n\n${text}\n\n### Detail ${index}\n\n${text}`
  })
  const { editor, page } = await openFile('Long.md', `# Long\n\n${parts.join('\n\n')}\n`)
  await page.getByRole('button', { name: 'Open document outline' }).hover()
  const outline = page.getByRole('navigation', { name: 'Document outline' })
  await outline.getByRole('button', { exact: true, name: 'Part 90' }).click()
  // Builds the check for a poll: is the text's top about 96 pixels below the top of the editor's
  // frame? With a frame at 50, a top between 116 and 176 passes.
  const topOf = (text: string) => async () => {
    const box = await editor.getByText(text, { exact: true }).boundingBox()
    const frame = await page.locator('.workspace-document-editor:visible').boundingBox()
    return Math.abs(box!.y - frame!.y - 96) < 30
  }
  await expect.poll(topOf('Part 90')).toBe(true)
  await editor.getByText('Part 90').click()
  // Folds Part 90 from the keyboard, so that the next click in the outline aims at a heading that
  // is hidden and has to be opened before it can be scrolled to.
  await page.keyboard.press('Control+Enter')
  await expect.poll(() => editor.getByText('Detail 90').isVisible()).toBe(false)
  await page.getByRole('button', { name: 'Open document outline' }).hover()
  await outline.getByRole('button', { name: 'Detail 90' }).click()
  await expect.poll(topOf('Detail 90')).toBe(true)
  await expect.poll(() => outline.locator('[aria-current]').textContent()).toBe('Detail 90')
  await outline.getByRole('button', { exact: true, name: 'Part 90' }).press('Escape')
  await expect.poll(() => outline.isVisible()).toBe(false)
})

test('a selection grows page by page through a long document', async () => {
  const lines = Array.from({ length: 350 }, (_, index) => `Line ${index}.`)
  const { editor, page } = await openFile('Long.md', `# Long\n\n${lines.join('\n\n')}\n`)
  await editor.getByText('Line 10.').click()
  const selected = editor.locator('.corvana-persistent-selection').filter({ hasText: 'Line 120.' })
  await expect
    .poll(async () => {
      await page.keyboard.press('Shift+PageDown')
      return selected.count()
    })
    .toBe(1)
  await page.keyboard.press('Delete')
  await expect.poll(() => editor.getByText('Line 120.').count()).toBe(0)
  await page.keyboard.press('Control+z')
  await editor.getByText('Line 120.').waitFor()
})

test('a very long note is drawn where one looks and writes, and what is read stays in its place', async () => {
  const lines = Array.from({ length: 3000 }, (_, index) =>
    index % 10 === 0 ? `## Part ${index}` : `Line ${index}. `.repeat(1 + (index % 30)).trim(),
  )
  const text = `# Long\n\n${lines.join('\n\n')}\n`
  const { editor, file, page } = await openFile('Long.md', text)
  const first = editor.getByText(lines[1]!, { exact: true })
  await first.waitFor()
  // The middle of the note must not be in the page yet; only then does the scrolling below test
  // the drawing of blocks on demand.
  expect(await editor.getByText('Line 1501.').count()).toBe(0)
  // Runs wholly inside the page, because the place has to be measured frame by frame. It jumps to
  // the middle, takes the block just below the upper edge, waits until that block has text, and
  // returns how far it moved meanwhile.
  const moved = await page.locator('.workspace-document-editor:visible').evaluate(async scroller => {
    const frame = () => new Promise(resolve => requestAnimationFrame(resolve))
    scroller.scrollTop = scroller.scrollHeight / 2
    const { left, top, width } = scroller.getBoundingClientRect()
    let found: HTMLElement | null | undefined
    while (!found) {
      await frame()
      found = document.elementFromPoint(left + width / 2, top + 5)?.closest('.bn-block-outer')
    }
    const { id } = found.dataset
    // Looked up by its id each time, so the measuring still works if drawing replaces the element.
    const block = () => scroller.querySelector(`.bn-block-outer[data-id="${id}"]`)!
    const before = block().getBoundingClientRect().top
    while (!block().textContent) await frame()
    // Two further frames let a late change of layout show up in the result.
    await frame()
    await frame()
    return Math.abs(block().getBoundingClientRect().top - before)
  })
  expect(moved).toBeLessThan(2)
  await first.click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' The end.')
  const last = editor.getByText('The end.')
  await expect.poll(() => last.textContent()).toBe(`${lines.at(-1)} The end.`)
  // The whole file is compared, so blocks that were not drawn must be written back unchanged too.
  await saved(file).toBe(text.replace(/\n$/, ' The end.\n'))
  await page.keyboard.press('Control+Home')
  // Playwright's isVisible asks for an element with a box, not for one inside the window, so the
  // end of the note may well be scrolled out of view here.
  await expect.poll(() => last.isVisible()).toBe(true)
  await page.keyboard.press('Control+z')
  await expect.poll(() => last.count()).toBe(0)
  await saved(file).toBe(text)
})

test('a large table is drawn where one looks and writes', async () => {
  // Writes one Markdown row of 90 cells. The heading row, the row of hyphens and the 150 rows of
  // the body all come from it.
  const row = (cell: (column: number) => string) =>
    `| ${Array.from({ length: 90 }, (_, column) => cell(column)).join(' | ')} |`
  const rows = Array.from({ length: 150 }, (_, index) => row(column => `cell ${index} ${column}`))
  const text = `# Large\n\n${row(column => `Name ${column}`)}\n${row(() => '---')}\n${rows.join('\n')}\n`
  const { editor, file, page } = await openFile('Large.md', text)
  const cell = (name: string) => editor.getByText(name, { exact: true })
  await cell('cell 0 0').click()
  expect(await cell('cell 149 0').count()).toBe(0)
  await page.locator('.workspace-document-editor:visible').evaluate(scroller => {
    scroller.scrollTop = scroller.scrollHeight
  })
  await cell('cell 149 0').click()
  await page.keyboard.press('End')
  await page.keyboard.type(', the last')
  await saved(file).toBe(text.replace('cell 149 0', 'cell 149 0, the last'))
  // Once so few cells are left that the browser lays them out together, all rows are there.
  await editor.evaluate(element => {
    // The rows are deleted through the editor's own view, as selecting 59 rows by hand would
    // depend on what is drawn.
    const { view } = (element as unknown as { editor: { view: EditorView } }).editor
    view.state.doc.descendants((node, position) => {
      if (node.type.name !== 'table') return true
      // Positions at which the rows begin: position + 1 steps into the table, and the sizes of the
      // rows before are added. Index 0 is the heading row, so deleting from ends[1] to ends[60]
      // removes 'cell 0' to 'cell 58' and leaves 92 of 151 rows.
      const ends = node.children.map((_, index) =>
        node.children.slice(0, index).reduce((size, { nodeSize }) => size + nodeSize, position + 1),
      )
      view.dispatch(view.state.tr.delete(ends[1]!, ends[60]!))
      return false
    })
  })
  // A row without any cell is one that is not drawn; none may be left now.
  await expect.poll(() => editor.locator('tr:not(:has(td, th))').count()).toBe(0)
  await cell('cell 100 0').waitFor()
})

test('a long section that is folded leaves no gap', async () => {
  const lines = Array.from({ length: 1500 }, (_, index) => `Line ${index}.`)
  const { editor } = await openFile('Long.md', `# Long\n\n## One\n\n${lines.join('\n\n')}\n\n## Two\n`)
  const first = editor.getByText('One', { exact: true })
  await first.hover()
  await editor.getByRole('button', { name: 'Collapse heading section' }).first().click()
  const second = editor.getByText('Two', { exact: true })
  // Distance between the tops of both headings. With 1500 paragraphs folded away it has to shrink
  // to less than 100 pixels, so the space kept for undrawn blocks must go as well.
  const gap = async () => (await second.boundingBox())!.y - (await first.boundingBox())!.y
  await expect.poll(gap).toBeLessThan(100)
  await editor.getByRole('button', { name: 'Expand heading section' }).click()
  await editor.getByText(lines[9]!, { exact: true }).waitFor()
})

test('lists count by their depth, also from a letter that is typed', async () => {
  const { editor, file, page } = await openFile(
    'Plan.md',
    '# Plan\n\n1. one\n   1. two\n      1. three\n   2. four\n',
  )
  const markers = () =>
    editor
      .locator('[data-list-marker]')
      .evaluateAll(items => items.map(item => (item as HTMLElement).dataset.listMarker))
  // Digits, letters and Roman numerals follow each other by depth. 'four' gets 'b', since it is
  // the second item on its level, after 'two'.
  await expect.poll(markers).toEqual(['1', 'a', 'i', 'b'])
  await editor.getByText('one').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Backspace')
  // The letter c stands for the third place, and Markdown has numbers alone, so the file gets '3.
  // five'.
  await page.keyboard.type('c. five')
  await saved(file).toContain('3. five')
  // Nothing can stand below a paragraph in Markdown.
  await page.keyboard.press('Enter')
  await shown(editor).toContain('numberedListItem: five')
})

test('a list begins with its first number when the item above is joined to a text', async () => {
  const { editor, page } = await openFile('Plan.md', '# Plan\n\nText.\n\n1. one\n2. two\n')
  await editor.getByText('Text.').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Delete')
  // 'one' leaves the list for the paragraph, so 'two' is now the first item and its marker has to
  // change from 2 to 1.
  await shown(editor).toEqual(['heading: Plan', 'paragraph: Text.one', 'numberedListItem: two'])
  await editor.locator('[data-list-marker="1"]').getByText('two').waitFor()
})

test('a title that another file has as its name stays in the text alone, and what is below it is saved', async () => {
  const { folder, page } = await shared.open({ files: { 'a.md': '# a\n\nText.\n', 'b.md': '# b\n' } })
  const read = (name: string) => readFileSync(path.join(folder, name), 'utf8')
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'a.md' }).click()
  const editor = page.locator('.bn-editor:visible')
  await editor.getByRole('heading', { name: 'a' }).click()
  await page.keyboard.press('End')
  await page.keyboard.press('Backspace')
  // The title is now 'b', which b.md has taken. The rename is refused, and until the title is free
  // the file keeps '# a' while the editor shows 'b'; the text below is saved all the same.
  await page.keyboard.type('b')
  await page.getByText('A file or folder with that name already exists.').first().waitFor()
  await editor.getByText('Text.').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' More.')
  await expect.poll(() => read('a.md')).toBe('# a\n\nText. More.\n')
  expect(read('b.md')).toBe('# b\n')
  await editor.getByRole('heading', { name: 'b' }).click()
  await page.keyboard.press('End')
  // 'bc' is free, so the file is renamed and its heading follows, with the text that was added
  // during the conflict.
  await page.keyboard.type('c')
  await expect.poll(() => readdirSync(folder).filter(name => name.endsWith('.md'))).toEqual(['b.md', 'bc.md'])
  await expect.poll(() => read('bc.md')).toBe('# bc\n\nText. More.\n')

  // The row bears the new title at once, and the new path when the page knows of it.
  await page.getByTitle(path.join(folder, 'bc.md')).press('F2')
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT')
  // The heading follows the name field while it is typed in, and Escape has to bring the old title
  // back.
  await page.keyboard.type('Other')
  await editor.getByRole('heading', { name: 'Other' }).waitFor()
  await page.keyboard.press('Escape')
  await editor.getByRole('heading', { name: 'bc' }).waitFor()
})
