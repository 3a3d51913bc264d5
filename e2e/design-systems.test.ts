/*
 * Takes one design system tab through search, previews, changed colours and a restart, all by way
 * of the page. The steps build on each other: the open dialog is used to show that the menu around
 * it still works, and the colours read before the restart are what is compared after it.
 */
import { expect, test } from 'vitest'
import { shareApplication } from './support/shared-application.ts'

const shared = shareApplication()

test('a design system shows all controls in its colours, which can be changed', async () => {
  const { page } = await shared.open({
    activeTabId: 'design-system-1',
    tabs: [{ id: 'design-system-1', kind: 'design-system', title: 'Nature' }],
  })
  const menu = page.getByRole('navigation', { name: 'Registry' })
  await menu.getByText('59 local registry items').waitFor()
  // The search has to overlook both the spaces and the capitals to find the two.
  await menu.getByLabel('Search registry menu').fill(' DIALOG ')
  await expect
    .poll(() => menu.getByRole('button', { name: /dialog/i }).allTextContents())
    .toEqual(['Alert Dialog', 'Dialog'])

  // Exact, or Alert Dialog would match as well and the click would fail on two buttons.
  await menu.getByRole('button', { name: 'Dialog', exact: true }).click()
  const preview = page.getByTestId('registry-preview')
  await preview.getByRole('button', { name: 'Open dialog' }).click()
  const dialog = preview.getByRole('dialog', { name: 'Registry Dialog' })
  await dialog.waitFor()
  // What lies around the preview works on.
  await page.getByRole('button', { name: /install command/ }).click()
  await menu.getByLabel('Search registry menu').fill('sonner')
  expect(await dialog.isVisible()).toBe(true)
  // The focus is in the search field by now, so the key has to close the dialog from outside it.
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })

  await menu.getByRole('button', { name: 'Sonner' }).click()
  await preview.getByRole('button', { name: 'Show toast' }).click()
  await preview.getByText('Registry item saved').waitFor()
  // Exactly one, so the toast does not also appear elsewhere on the page.
  expect(await page.getByText('Registry item saved').count()).toBe(1)

  await menu.getByRole('button', { name: 'Design Tokens' }).click()
  const panel = page.getByRole('complementary', { name: 'Design tokens' })
  await panel.getByRole('button', { name: 'Pick primary', exact: true }).click()
  await page.getByRole('slider', { name: 'Hue' }).press('End')
  const primary = () => panel.getByLabel('primary', { exact: true }).inputValue()
  await expect.poll(primary).not.toBe('oklch(0.52 0.13 144.17)')
  // Read only after the poll has seen a change, or the old colour might be what is looked for
  // after the restart.
  const value = await primary()
  // The value of a text field is not found by its text, so the one match is another place that
  // shows the colour.
  await expect.poll(() => page.getByText(value, { exact: true }).count()).toBe(1)

  // Before it has come to rest.
  await panel.getByLabel('accent', { exact: true }).fill('oklch(0.5 0.1 200)')
  const again = await shared.startAgain()
  const kept = again.page.getByRole('complementary', { name: 'Design tokens' })
  await expect.poll(() => kept.getByLabel('accent', { exact: true }).inputValue()).toBe('oklch(0.5 0.1 200)')
  await expect.poll(() => kept.getByLabel('primary', { exact: true }).inputValue()).toBe(value)
})
