import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { startApplication } from './support/application.ts'
import { makeHome } from './support/project.ts'

const root = path.resolve(import.meta.dirname, '..')
const usualBuild = process.env.CORVANA_DIST
let folder: string

/** The editors lie in the application's own folder, so it needs one that has them. */
beforeAll(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'corvana-office-'))
  cpSync(path.resolve(root, usualBuild || 'dist'), path.join(folder, 'dist'), { recursive: true })
  cpSync(path.join(root, 'package.json'), path.join(folder, 'package.json'))
  for (const name of ['node_modules', 'prompts', 'src'])
    symlinkSync(path.join(root, name), path.join(folder, name))
  mkdirSync(path.join(folder, '.tessaloom/main'), { recursive: true })
  cpSync(
    path.join(import.meta.dirname, 'fixtures/office-editors/host.cjs'),
    path.join(folder, '.tessaloom/main/host.cjs'),
  )
  process.env.CORVANA_DIST = path.join(folder, 'dist')
})
afterAll(() => {
  if (usualBuild === undefined) delete process.env.CORVANA_DIST
  else process.env.CORVANA_DIST = usualBuild
  rmSync(folder, { force: true, recursive: true })
})

test('a document is edited in its editor, follows a new name, and holds the quit until it may close', async () => {
  const home = makeHome()
  const project = path.join(home, 'atlas')
  const tab = {
    filePath: path.join(project, 'plans/plan.docx'),
    id: 'preview-1',
    kind: 'preview' as const,
    title: 'plan.docx',
  }
  const content = { activeTabId: tab.id, files: { 'plans/plan.docx': 'PK' }, tabs: [tab] }
  const application = startApplication({ content, home, project })
  onTestFinished(() => application.dispose())
  const page = await application.window()
  const editor = await application.page(address => address.protocol === 'data:')
  await editor.locator('textarea').fill('First')
  const answer = (answers: { close?: boolean; save?: boolean }) =>
    application.main((_electron, answers) => {
      Object.assign((globalThis as unknown as { officeAnswers: object }).officeAnswers, answers)
    }, answers)

  // An open menu is never covered.
  const isSeen = () =>
    application.main(({ BrowserWindow }) => {
      const window = BrowserWindow.getAllWindows().find(one => !one.getParentWindow())
      return window?.contentView.children.some(view => view.getVisible() && view.getBounds().width > 0)
    })
  await expect.poll(isSeen).toBe(true)
  await page.getByRole('button', { name: 'Task actions' }).click()
  await expect.poll(isSeen).toBe(false)
  await page.keyboard.press('Escape')
  await expect.poll(isSeen).toBe(true)

  // Saved under another name in the editor, the new file is the Task's.
  const copy = path.join(project, 'copy.docx')
  await application.main(({ BrowserWindow }, newPath) => {
    const window = BrowserWindow.getAllWindows().find(one => !one.getParentWindow())!
    const view = window.contentView.children.at(-1) as unknown as { webContents: { id: number } }
    const { officeEditors } = globalThis as unknown as {
      officeEditors: { saveAs(id: number, path: string): void }
    }
    officeEditors.saveAs(view.webContents.id, newPath)
  }, copy)
  await page.getByRole('heading', { name: 'copy.docx' }).waitFor()
  await editor.locator('textarea').fill('Second')

  await answer({ close: false })
  await application.main(({ app }) => app.quit())
  await expect.poll(isSeen).toBe(true)
  expect(await editor.locator('textarea').inputValue()).toBe('Second')

  await answer({ close: true })
  await application.quit()
  expect(readFileSync(copy, 'utf8')).toBe('Second')
})
