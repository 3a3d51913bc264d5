/*
 * Carries a picture and a text through the system clipboard in one long round: from a note to a
 * canvas and a message box, then from the canvas back to the note. Each step pastes what an
 * earlier one copied, so the order can't be changed.
 */
import { expect, test } from 'vitest'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })

const PICTURE = Buffer.from('R0lGODlhAQABAAAAACwAAAAAAQABAAA=', 'base64')

test('words come as words and pictures as pictures, from notes to canvases and messages and back', async () => {
  const { page } = await shared.open({
    activeTabId: 'plan',
    files: {
      '.corvana/tabs/plan.md': `# Plan\n\n![](data:image/gif;base64,${PICTURE.toString('base64')})\n\nBelow\n`,
    },
    tabs: [
      { id: 'plan', kind: 'document', title: 'Plan' },
      { id: 'sketch', kind: 'canvas', title: 'Sketch' },
    ],
  })
  const turnTo = (name: string) => page.getByRole('treeitem', { exact: true, name }).click()
  // Filtered by visibility, because an editor out of sight may still be in the page.
  const editor = page.locator('.workspace-document-editor .bn-editor').filter({ visible: true })
  await editor.locator('img').click()
  await page.keyboard.press('Control+c')

  await turnTo('Sketch')
  const canvas = page.locator('.tl-container').filter({ visible: true })
  await canvas.click({ position: { x: 500, y: 200 } })
  await page.keyboard.press('Control+v')
  await expect.poll(() => canvas.locator('.tl-shape img').count()).toBe(1)
  const message = page.getByRole('textbox', { name: /^(?:Message|Ask)/ }).filter({ visible: true })
  await message.click()
  await page.keyboard.press('Control+v')
  await page.getByRole('button', { name: /^Remove.*pasted-image/ }).waitFor()
  // The picture became an attachment, and nothing of it was pasted as text.
  expect(await message.inputValue()).toBe('')

  // This click only takes the focus from the message box. Otherwise "t" would be written there
  // instead of choosing the text tool.
  await canvas.click({ position: { x: 100, y: 500 } })
  await page.keyboard.press('t')
  await canvas.click({ position: { x: 100, y: 500 } })
  await page.keyboard.type('Drawn')
  // Ends the writing, so that Control+a selects the shapes, picture included, and not the letters.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  // The kit writes it a moment later.
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toContain('Drawn')
  await turnTo('Plan')
  await editor.getByText('Below').click()
  await page.keyboard.press('End')
  await page.keyboard.press('Control+v')
  await page.keyboard.type('on')
  // The note's own picture and the one from the canvas.
  await expect.poll(() => editor.locator('img').count()).toBe(2)
  // "Drawn" joins the line of the caret, and "on" shows where typing continues after the paste.
  expect(await editor.locator('p').allInnerTexts()).toEqual(['BelowDrawn', 'on'])
})
