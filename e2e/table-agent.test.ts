/*
 * Plays a race between a person and a scripted agent over one stored table, and checks what the
 * table's file holds afterwards. `ask` hands the agent its steps and sends a chat message,
 * `correct` types into a cell, and `saved` reads the file back as one line of text. The second
 * half builds on the rows that the first one leaves.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication({ scriptedAgent: true })

const TABLE = '.corvana/tabs/guests.json'
const columns = ['Name', 'Comes']
const storedTable = {
  data: {
    document: {
      fields: columns.map(name => ({ id: name, name, source: { kind: 'manual' }, type: 'text' })),
      rows: ['Anna', 'Ben', 'Cleo'].map(Name => ({ cells: { Comes: 'open', Name }, id: Name })),
      title: 'Guests',
      version: 3,
      views: [{ id: 'view-table', name: 'Table', type: 'table' }],
    },
  },
  revision: 1,
  savedAt: '2026-01-01T00:00:00.000Z',
  schemaVersion: 1,
  tabId: 'guests',
}

test('what one corrects in a table stays, whatever an agent has in mind, and its own work can be taken back', async () => {
  const { folder, page } = await shared.open({
    activeTabId: 'guests',
    files: { [TABLE]: JSON.stringify(storedTable) },
    tabs: [{ id: 'guests', kind: 'multi-table', title: 'Guests' }],
  })
  // Gives the rows as "Anna open, Ben open, Cleo open", read anew from disk at each call, so that
  // it can be polled until a write has arrived.
  const saved = () =>
    JSON.parse(readFileSync(path.join(folder, TABLE), 'utf8'))
      .data.document.rows.map(
        ({ cells }: { cells: Record<string, string> }) => `${cells.Name} ${cells.Comes}`,
      )
      .join(', ')
  // The way back from that form: "Dora yes" becomes a row with Name "Dora" and Comes "yes". It
  // holds as long as no value has a space or a comma in it.
  const records = (text: string) => ({
    rows: text
      .split(', ')
      .map(record => Object.fromEntries(record.split(' ').map((cell, at) => [columns[at], cell]))),
  })
  const dock = page.locator('[data-chat-expanded=true]')
  const ask = async (...steps: object[]) => {
    shared.play([{ name: 'default', steps }])
    await dock.getByRole('textbox').fill('Go on')
    await dock.getByRole('textbox').press('Enter')
  }
  const replace = (text: string, again = text) => ({
    again: records(again),
    arguments: records(text),
    callTool: 'multitable_replace_rows',
  })
  const correct = async (name: string, value: string) => {
    await page.getByRole('row').filter({ hasText: name }).getByRole('gridcell').nth(1).click()
    await page.keyboard.type(`${value}\n`)
  }

  // It writes from memory, and sends the same once more.
  const old = replace('Anna yes, Ben yes, Cleo yes')
  await ask({ waitForGo: true }, old, old, { text: 'First done.' })
  // The message has to be out before the correction, and the correction made before `letGo`;
  // otherwise the agent's write wouldn't meet an edit newer than its request.
  await dock.getByRole('article', { name: 'You' }).waitFor()
  await correct('Ben', 'no')
  shared.letGo()
  await dock.getByText('First done.').waitFor()
  await expect.poll(saved).toBe('Anna yes, Ben no, Cleo yes')
  // Takes the keyboard from the chat to the table. The one undo after it must cover both
  // replacements and leave Ben's "no".
  await page.getByRole('gridcell').first().click()
  await page.keyboard.press('Control+z')
  await expect.poll(saved).toBe('Anna open, Ben no, Cleo open')

  // Later it is told first, also when it has added something since.
  const add = { arguments: records('Dora yes'), callTool: 'multitable_add_rows' }
  // The first rows would turn Ben's "no" into "yes"; those for `again` keep it. Cleo and the new
  // Dora are in neither, so both are gone at the end.
  await ask(add, replace('Anna yes, Ben yes', 'Anna yes, Ben no'), { text: '{{result}}' })
  await dock.getByText('(told first) Records replaced.').waitFor()
  await expect.poll(saved).toBe('Anna yes, Ben no')
})
