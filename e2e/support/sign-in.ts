import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { StandInCloud } from '../cloud.ts'
import type { Application } from './application.ts'

/** Signs in as a person does from a chat with Corvana's own agent: in the system's browser, and back. */
export async function signInFromChat(
  application: Application,
  page: Page,
  cloud: StandInCloud,
): Promise<void> {
  await page.getByRole('button', { name: 'Credits & plans' }).click()
  await page.getByRole('button', { name: 'Sign in to Corvana' }).click()
  const opened = () => application.main(({ recorded }) => recorded.external.at(-1))
  await expect.poll(opened, { timeout: 20_000 }).toBeDefined()
  const link = cloud.signIn((await opened())!)
  await application.main(({ app }, link) => void app.emit('second-instance', {}, ['corvana', link]), link)
  await page.getByRole('dialog').getByText('Available balance').waitFor()
  await page.keyboard.press('Escape')
}
