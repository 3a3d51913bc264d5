import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createDefaultMultiTableDocument } from '../src/shared/multi-table/index.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()

const PICTURE = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64')
const DATABASE = `\`\`\`multitable\n${JSON.stringify(createDefaultMultiTableDocument(), null, 2)}\n\`\`\``

const PAPER = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 300 200]>> endobj
trailer <</Root 1 0 R>>`

async function openFile(text: string, others: Record<string, string> = {}) {
  const { folder, page } = await shared.open({
    files: { 'Plan.md': text, 'a.gif': PICTURE, 'empty.gif': '', ...others },
  })
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'Plan.md' }).click()
  const editor = page.getByRole('textbox', { name: 'Document text' })
  await editor.locator('.bn-block-outer').first().waitFor()
  const saved = expect.poll(() => readFileSync(path.join(folder, 'Plan.md'), 'utf8'))
  return { editor, folder, page, saved }
}

async function clickAtEndOf(page: Page, text: Locator): Promise<void> {
  await text.click()
  await page.keyboard.press('End')
}

const lines = (editor: Locator) =>
  expect.poll(() =>
    editor.evaluate(element =>
      [...element.querySelectorAll<HTMLElement>('.bn-block-content')].map(
        ({ dataset, textContent }) =>
          `${dataset.contentType}${dataset.contentType === 'multiTable' ? '' : `: ${textContent}`}`,
      ),
    ),
  )

test('times, speeds, file names and addresses stay what was typed', async () => {
  const { editor, page, saved } = await openFile('# Plan\n\nOne.\n')
  await clickAtEndOf(page, editor.getByText('One.'))
  const typed = [
    'Lunch 12:00',
    '50 km/h',
    '2 * 3 * 4 = 24',
    '*.txt and *.md',
    'and/or',
    'README.md or e.g.it here',
    '/nothing',
    ':nosuch',
  ]
  for (const line of typed) {
    await page.keyboard.press('Enter')
    await page.keyboard.type(line)
  }
  await page.keyboard.press('Enter')
  await page.keyboard.type('see www.acme.com now :smile')
  await page.getByText('😄').waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.type('!')
  await saved.toContain(`# Plan\n\nOne.\n${typed.join('\n')}\nsee `)
  await saved.toMatch(/\nsee \S*www\.acme\.com\S* now 😄 !\n$/u)
  expect(await editor.getByRole('link').allTextContents()).toEqual(['www.acme.com'])
})

test.each([
  ['a picture', 'One.\n\n![](a.gif)\n', 'One.\n\n![](a.gif)\n\nNew\n'],
  ['a table', '| a |\n| - |\n| b |\n', '| a |\n| - |\n| b |\n\nNew\n'],
  ['a text', 'One.\n', 'One.New\n'],
  ['the title', '', 'New\n'],
])('a click below %s goes on writing there', async (_, before, after) => {
  const { editor, page, saved } = await openFile(`# Plan\n\n${before}`.replace(/\n\n$/, '\n'))
  const frame = (await page.locator('.workspace-document-editor:visible').boundingBox())!
  await editor.locator('.bn-block-outer').last().waitFor()
  await page.mouse.click(frame.x + frame.width - 40, frame.y + frame.height - 30)
  await page.keyboard.type('N')
  // From elsewhere, too, and with the handle of a block in view.
  await page.keyboard.press('Control+Home')
  await editor.locator('.bn-block-outer').last().hover()
  const { x, y, height } = (await editor.boundingBox())!
  await page.mouse.click(x + 200, y + height + 50)
  await page.keyboard.type('ew')
  await saved.toBe(`# Plan\n\n${after}`)
})

test('what is deleted below the title leaves a line to write on', async () => {
  const text = '# Plan\n\nOne.\n\nTwo.\n'
  const { editor, folder, page, saved } = await openFile(text)
  for (const key of ['Delete', 'Control+x']) {
    await editor.getByText('One.').click()
    await page.keyboard.press('Control+a')
    await page.keyboard.press('Control+a')
    await editor.locator('.corvana-body-select-all-block').first().waitFor()
    await page.keyboard.press(key)
    await page.keyboard.type('New')
    await lines(editor).toEqual(['heading: Plan', 'paragraph: New'])
    await page.keyboard.press('Control+z')
    await page.keyboard.press('Control+z')
    await saved.toBe(text)
  }
  expect(readdirSync(folder)).toContain('Plan.md')
  for (const key of ['Enter', 'Control+x']) {
    await editor.getByText('Plan').click()
    await page.waitForTimeout(300)
    await page.keyboard.press('Home')
    await page.keyboard.press('Shift+ArrowDown')
    await page.keyboard.press('Shift+End')
    await page.keyboard.press(key)
    await lines(editor).toEqual(['heading: ', 'paragraph: Two.'])
    await page.keyboard.press('Control+z')
    await lines(editor).toEqual(['heading: Plan', 'paragraph: One.', 'paragraph: Two.'])
  }
  // Escape has left the text, and typing leads back into it.
  await editor.getByText('Two.').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Escape')
  await expect.poll(() => editor.evaluate(element => element === document.activeElement)).toBe(false)
  await page.keyboard.type('Three')
  await lines(editor).toEqual(['heading: Plan', 'paragraph: One.', 'paragraph: Two.Three'])
})

test('typing goes on below what was added, and no single key removes a table', async () => {
  const { editor, page, saved } = await openFile(`# Plan\n\nOne.\n\nTwo.\n\n${DATABASE}\n\nEnd.\n`)
  await clickAtEndOf(page, editor.getByText('One.'))
  await page.keyboard.type(' /divider')
  await page.getByRole('option', { name: 'Divider' }).waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.type('New')
  const all = ['heading: Plan', 'paragraph: One. ', 'divider: ', 'paragraph: New', 'paragraph: Two.']
  await lines(editor).toEqual([...all, 'multiTable', 'paragraph: End.'])
  await editor.locator('[data-multi-table-block]').waitFor()
  await clickAtEndOf(page, editor.getByText('Two.'))
  await page.keyboard.press('Delete')
  await editor.locator('.bn-block-menu-active [data-multi-table-block]').waitFor()
  await page.keyboard.press('ArrowLeft')
  await editor.getByText('End.').click()
  await page.keyboard.press('Home')
  await page.keyboard.press('Backspace')
  await editor.locator('.bn-block-menu-active [data-multi-table-block]').waitFor()
  await page.keyboard.press('Backspace')
  await lines(editor).toEqual([...all, 'paragraph: End.'])
  await page.keyboard.press('Control+z')
  await saved.toContain('multitable')
})

test('the keyboard selects past a table', async () => {
  const { editor, page, saved } = await openFile(
    '# Plan\n\nOne.\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\nEnd.\n',
  )
  await editor.getByText('One.').click()
  await page.keyboard.press('Home')
  for (let line = 0; line < 8; line++) await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.type('New')
  await saved.toBe('# Plan\n\nNew\n')
})

test('a refused file says why, and its place stays for another one', async () => {
  const { editor, folder, page, saved } = await openFile('# Plan\n\nOne.\n')
  await clickAtEndOf(page, editor.getByText('One.'))
  await page.keyboard.type(' /image')
  await page.getByRole('option', { name: 'Image' }).waitFor()
  await page.keyboard.press('Enter')
  const choose = async (name: string) => {
    const asked = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Upload image' }).click()
    await (await asked).setFiles(path.join(folder, name))
  }
  await choose('empty.gif')
  await page.getByText('“empty.gif” could not be added.').waitFor()
  await page.getByText('Asset content is empty.').waitFor()
  await editor.getByText('Add image').click()
  await choose('a.gif')
  await editor.locator('img').waitFor()
  await page.keyboard.type('New')
  await saved.toMatch(/^# Plan\n\nOne\.\n\n!\[a\.gif\]\(asset:\S+\)\n\nNew\n$/)
})

test('a picture that is dropped goes into the note, also while a PDF is open in another Task', async () => {
  const { editor, page, saved } = await openFile('# Plan\n\nOne.\n', { 'paper.pdf': PAPER })
  await page.getByRole('treeitem', { name: 'paper.pdf' }).hover()
  await page.getByRole('button', { name: 'Open paper.pdf in new task' }).click()
  await page.locator('[data-page-number="1"][data-loaded]').waitFor()
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'Plan.md' }).click()
  await editor.getByText('One.').evaluate(async line => {
    const canvas = Object.assign(document.createElement('canvas'), { height: 900, width: 1200 })
    canvas.getContext('2d')
    const picture = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve))
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([picture!], 'b.png', { type: 'image/png' }))
    const { bottom, left } = line.getBoundingClientRect()
    const place = { clientX: left + 5, clientY: bottom - 2 }
    line.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer, ...place }))
  })
  await saved.toMatch(/^# Plan\n\nOne\.\n\n!\[b\.png\]\(asset:\S+\)\n$/)
  await editor.getByRole('img', { name: 'b.png' }).waitFor()
})

test('a wide table has its buttons at what is seen of it, and an empty place of a database takes nothing', async () => {
  const row = (text: string) => `|${` ${text} |`.repeat(12)}`
  const { editor, page, saved } = await openFile(
    `# Plan\n\n${row('column')}\n${row('---')}\n${row('value')}\n\n${DATABASE}\n\nEnd.\n`,
  )
  const frame = (await editor.locator('.tableWrapper').boundingBox())!
  await page.mouse.move(frame.x + frame.width - 80, frame.y + 40)
  await page.mouse.move(frame.x + frame.width + 4, frame.y + 42)
  await page.locator('.bn-extend-button-add-remove-columns').waitFor()
  await page.mouse.move(frame.x + frame.width + 8, frame.y + 44)
  await page.mouse.down()
  await page.mouse.up()
  await saved.toContain(`${row('value')}  |\n`)
  const last = editor.getByText('value').last()
  // Scrolling takes the handles away: they come with the next move.
  await last.evaluate(cell => {
    cell.scrollIntoView({ block: 'nearest' })
    return new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))
  })
  await last.hover()
  // The handle of the whole table stands beside it.
  await page.getByRole('button', { name: 'Row menu' }).click({ position: { x: 3, y: 8 }, timeout: 5000 })
  await page.getByRole('menuitem', { name: 'Duplicate' }).click()
  await saved.toContain(`${row('value')}  |\n${row('value')}  |\n`)
  await clickAtEndOf(page, editor.getByText('End.'))
  const toolbar = (await editor.locator('[data-multi-table-block]').boundingBox())!
  await page.mouse.click(toolbar.x + toolbar.width / 2, toolbar.y + 18)
  await page.keyboard.type('New')
  await saved.toMatch(/\nEnd\.New\n$/)
})
