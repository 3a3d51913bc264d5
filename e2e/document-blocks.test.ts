import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { copiedText } from './support/copied-text.ts'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()

const picture = (width: number, height: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="teal"/></svg>`

async function openFile(text: string) {
  const files = { 'Plan.md': text, 'sea.svg': picture(400, 200) }
  const { application, folder, page } = await shared.open({ files })
  await page.getByRole('button', { exact: true, name: 'Files' }).click()
  await page.getByRole('treeitem', { name: 'Plan.md' }).click()
  const editor = page.locator('.bn-editor:visible')
  await editor.locator('.bn-block-outer').first().waitFor()
  const saved = expect.poll(() => readFileSync(path.join(folder, 'Plan.md'), 'utf8'))
  return { application, editor, folder, page, saved }
}

const hasKeyboard = (editor: Locator) =>
  expect.poll(() => editor.evaluate(element => element === document.activeElement))

test('a diagram is drawn while it is written, and a formula leads to its source', async () => {
  const { application, editor, page, saved } = await openFile(
    '# Plan\n\n```ts\nconst a = 1\n```\n\n$$x^2$$\n',
  )
  const code = editor.locator('[data-content-type="codeBlock"]').first()
  await code.hover()
  const search = page.getByPlaceholder('Search languages…')
  const language = code.getByRole('combobox', { name: 'Code language' })
  await language.click()
  await search.pressSequentially('merm')
  await page.keyboard.press('Escape')
  await hasKeyboard(language).toBe(true)
  await page.keyboard.press('Enter')
  await search.pressSequentially('merm')
  await page.keyboard.press('Enter')
  await hasKeyboard(editor).toBe(true)
  await code.locator('code').click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('flowchart LR\nA[One] --> B[Two')
  await code.getByText(/^Mermaid syntax error: /).waitFor()
  await page.keyboard.type(']')
  await code.getByRole('img', { name: 'Mermaid diagram' }).waitFor()
  await saved.toContain('```mermaid\nflowchart LR\nA[One] --> B[Two]\n```')
  await code.getByRole('button', { name: 'Copy code' }).click()
  await code.getByRole('button', { name: 'Copied' }).waitFor()
  await expect.poll(() => copiedText(application, page)).toBe('flowchart LR\nA[One] --> B[Two]')
  const formula = editor.locator('[data-content-type="codeBlock"]').last()
  await formula.locator('.katex').first().waitFor()
  await expect.poll(() => formula.locator('pre').isVisible()).toBe(false)
  await formula.locator('.corvana-code-block-preview').dblclick()
  await expect.poll(() => formula.locator('pre').isVisible()).toBe(true)
  await page.keyboard.type('+1')
  await saved.toContain('x^2+1')
})

test('a picture takes the width that it is pulled to, its caption and another place', async () => {
  const { editor, page, saved } = await openFile('# Plan\n\n![sea](sea.svg "Old")\n\nEnd.\n')
  const image = editor.getByRole('img', { name: 'sea' })
  const width = async () => Math.round((await image.boundingBox())!.width)
  await expect.poll(width).toBe(400)
  await image.hover()
  await page.getByLabel('Align image center').click()
  const corner = page.getByRole('button', { name: 'Adjust media width bottom-right' })
  await corner.hover()
  const { x, y } = (await corner.boundingBox())!
  await page.mouse.down()
  await page.mouse.move(x + 7 + 30, y + 7)
  await page.mouse.up()
  await expect.poll(width).toBe(460)
  await page.keyboard.press('Control+z')
  await expect.poll(width).toBe(400)
  for (const [key, caption] of [
    ['Escape', 'Old'],
    ['Enter', 'New'],
  ] as const) {
    await editor.getByText('Old').dblclick()
    await page.getByRole('textbox', { name: 'Image caption' }).fill('New')
    await page.keyboard.press(key)
    await editor.getByText(caption).waitFor()
    await hasKeyboard(editor).toBe(true)
  }
  await saved.toContain('![sea](sea.svg "New")')
  await image.hover({ position: { x: 100, y: 100 } })
  await page.mouse.down()
  const end = (await editor.getByText('End.').boundingBox())!
  await page.mouse.move(end.x + 300, end.y + 4, { steps: 5 })
  await page.mouse.move(end.x + 200, end.y + 4, { steps: 5 })
  await page.mouse.up()
  await saved.toContain('End.\n\n![sea](sea.svg "New")')
})

/** As the browser does it with what is dropped from other programs. */
async function drop(target: Locator, files: readonly string[]): Promise<void> {
  const box = (await target.boundingBox())!
  const point = { x: box.x + 40, y: box.y + box.height * 0.8 }
  const session = await target.page().context().newCDPSession(target.page())
  const data = { dragOperationsMask: 1, files: [...files], items: [] }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { ...point, data, type })
  }
  await session.detach()
}

test('dropped files stand below in their order, a missing one comes, and a pasted link shows its page', async () => {
  const { editor, folder, page, saved } = await openFile('# Plan\n\nOne.\n\nTwo.\n\n![late](late.svg)\n')
  await editor.getByText('File is corrupted or unavailable.').waitFor()
  writeFileSync(path.join(folder, 'late.svg'), picture(400, 200))
  await editor.getByRole('img', { name: 'late' }).waitFor()
  const file = path.join(folder, 'sea.svg')
  await drop(editor.getByText('One.'), [file, path.join(folder, 'Plan.md')])
  await editor.getByRole('img', { name: 'sea.svg' }).waitFor()
  await saved.toMatch(
    /One\.\n\n!\[sea\.svg\]\(asset:[^)]+\)\n\n```corvana-file\n.*"name":"Plan\.md".*\n```\n\nTwo\./,
  )
  await editor.getByText('Two.').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.evaluate(() => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', 'https://localhost/page')
    const paste = new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData })
    document.activeElement!.dispatchEvent(paste)
  })
  await page.getByRole('menuitem', { name: 'Mention' }).waitFor()
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await page.keyboard.type('More')
  await saved.toMatch(/\{"display":"card",.*"url":"https:\/\/localhost\/page"\}\n```\n\nMore\n/)
})
