/*
 * Checks how a scripted agent and a user at the keyboard work on the same note. openNote starts
 * the application with a text and the agent's steps, and hands back saved(), which reads the file
 * itself, so the expectations are about what is on disk. A waitForGo step holds the agent until
 * the test calls letGo, which sets when its work meets the user's typing. Play gives the agent new
 * steps for the messages that follow.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })
/**
 * Matches only while the chat is expanded, so a count of 0 means that it is collapsed.
 */
const dock = (page: Page) => page.locator('[data-chat-expanded=true]')

const NOTE = '.corvana/tabs/plan.md'

async function openNote(text: string, steps: object[]) {
  const { folder, page } = await shared.open({
    activeTabId: 'plan',
    files: { [NOTE]: text },
    scenarios: [{ name: 'default', steps }],
    tabs: [{ id: 'plan', kind: 'document', title: 'Plan' }],
  })
  const editor = page.locator('.bn-editor:visible')
  // Waits for a first block, so that no click or key comes before the text is there.
  await editor.locator('.bn-block-outer').first().waitFor()
  return { editor, page, saved: () => readFileSync(path.join(folder, NOTE), 'utf8') }
}

/**
 * Front matter and a paragraph broken over two lines are easily lost when an editor writes
 * Markdown back; the comparisons of the whole file would show it.
 */
const TEXT = '---\nowner: me\n---\n\n# Plan\n\nMy own\nwords.\n\nAnother paragraph.\n'

test('an agent adds a section while the user types, and one undo takes its work back', async () => {
  const { editor, page, saved } = await openNote(TEXT, [
    { waitForGo: true },
    { arguments: { markdown: '## Costs\n\nNone so far.' }, callTool: 'blocknote_append_markdown' },
    { text: 'Done.' },
  ])
  const box = dock(page).getByRole('textbox')
  await box.fill('Add a section on costs')
  await box.press('Enter')
  await editor.getByText('Another paragraph.').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' And so I go', { delay: 90 })
  // Released between two halves of a sentence typed slowly, so the new section arrives while keys
  // are still coming.
  shared.letGo()
  await page.keyboard.type(' on writing here.', { delay: 90 })
  await dock(page).getByText('Done.').waitFor()
  await page.keyboard.type(' Still here.')
  // In a replacement $& stands for what was matched, so the typed words follow "Another
  // paragraph." and the rest stays as it was.
  const mine = TEXT.replace('Another paragraph.', '$& And so I go on writing here. Still here.')
  await expect.poll(saved).toBe(`${mine}\n## Costs\n\nNone so far.\n`)

  shared.play([
    {
      name: 'default',
      steps: [
        { arguments: { markdown: '# Plan\n\nAll new.' }, callTool: 'blocknote_update_document' },
        { text: 'Rewritten.' },
      ],
    },
  ])
  // The agent replaces everything next, front matter included, and a single undo has to bring back
  // exactly this.
  const before = saved()
  await box.fill('Write it anew')
  await box.press('Enter')
  await dock(page).getByText('Rewritten.').waitFor()
  // Not polled: the change has to be on disk by the time the agent's next step shows.
  expect(saved()).toBe('# Plan\n\nAll new.\n')
  // The focus was in the chat, and the undo is meant for the editor.
  await editor.getByText('All new.').click()
  await page.keyboard.press('Control+z')
  await expect.poll(saved).toBe(before)
})

test('selected words go along with a message, and are reworded where they stand', async () => {
  const { editor, page, saved } = await openNote('# Plan\n\nOldword\n\nMore.\n', [
    { chunk: 4, everyMs: 50, text: 'new phrase' },
  ])
  const chip = dock(page).getByText('Oldword', { exact: true })
  await editor.getByText('Oldword').dblclick()
  await chip.waitFor()
  // Moving to the chat takes the focus from the editor but must keep the selected words; a click
  // elsewhere in the text lets them go.
  await dock(page).getByRole('textbox').click()
  await chip.waitFor()
  await editor.getByText('More.').click()
  await chip.waitFor({ state: 'detached' })
  await editor.getByText('Oldword').dblclick()
  await chip.waitFor()
  const { height, width, x, y } = (await page.locator('.workspace-document-editor:visible').boundingBox())!
  // A spot 8 pixels above the lower edge, below the short text, where a click has to drop the
  // selection too.
  await page.mouse.click(x + width / 2, y + height - 8)
  await chip.waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'Collapse chat' }).click()
  await editor.getByText('Oldword').dblclick()
  await page.getByRole('button', { name: 'Proofread' }).click()
  await page.getByRole('button', { name: '保留' }).click()
  await expect.poll(saved).toBe('# Plan\n\nnew phrase\n\nMore.\n')
  // Rewording from the selection must not have opened the chat that was collapsed before.
  expect(await dock(page).count()).toBe(0)
  await page.keyboard.press('Control+z')
  await expect.poll(saved).toBe('# Plan\n\nOldword\n\nMore.\n')
})

test('an agent that writes from memory is told first what its user has corrected, and leaves what he writes meanwhile', async () => {
  const text = '# Plan\n\nBy train.\n\nThe hotel is near.\n\nAnna has the map.\n'
  // Without a second text, again repeats the first: update(old) offers the same twice, while
  // update(old, shorter) has another to fall back on.
  const update = (markdown: string, again = markdown) => ({
    again: { markdown: again },
    arguments: { markdown },
    callTool: 'blocknote_update_document',
  })
  const ask = async (page: Page, words: string) => {
    await dock(page).getByRole('textbox').fill(words)
    await dock(page).getByRole('textbox').press('Enter')
  }
  const writeBehind = async (page: Page, line: string, words: string) => {
    await page.locator('.bn-editor:visible').getByText(line).click()
    await page.keyboard.press('End')
    await page.keyboard.type(words)
  }
  const first = await openNote('# Plan\n', [update(text), { text: 'Written.' }])
  const { saved } = first
  await ask(first.page, 'Plan the trip')
  await dock(first.page).getByText('Written.').waitFor()
  await writeBehind(first.page, 'The hotel is near.', ' Mine')
  // The correction has to be on disk before the restart, which could otherwise cut it off.
  await expect.poll(saved).toContain('near. Mine')

  const { page } = await shared.startAgain()
  // The first is made from the text as the agent wrote it, without "Mine"; the second is shorter
  // and takes the user's word in.
  const [old, shorter] = [
    text.replace('By train', 'Train'),
    '# Plan\n\nTrain.\n\nHotel. Mine\n\nAnna has the map.\n',
  ]
  shared.play([
    {
      name: 'default',
      steps: [
        update(old, shorter),
        { text: 'Shorter.' },
        { waitForGo: true },
        update(old),
        { text: 'Again.' },
      ],
    },
  ])
  await ask(page, 'Shorter')
  await dock(page).getByText('Shorter.', { exact: true }).waitFor()
  // The file holds the second text, so the one from memory has not had the last word over the
  // correction.
  expect(saved()).toBe(shorter)
  // Typed while the agent waits for letGo, so its next update knows nothing of these words.
  await writeBehind(page, 'Anna has the map.', ' Ben, too')
  shared.letGo()
  await dock(page).getByText('Again.').waitFor()
  // This time the agent has insisted on its text, so "Mine" is gone, but what was typed meanwhile
  // stays.
  expect(saved()).toBe(old.replace('map.', 'map. Ben, too'))
  await page.locator('.bn-editor:visible').getByText('Train.').click()
  await page.keyboard.press('Control+z')
  // The undo takes back the agent's change alone: "Mine" returns with the shorter text, and "Ben,
  // too" is still there.
  await expect.poll(saved).toBe(shorter.replace('map.', 'map. Ben, too'))
})
