/*
 * Arranges, renames, pins, archives and removes the rows of the sidebar, and compares the list on
 * the screen with what the project folder holds. `start` opens a project and fills the shared
 * `application`, `folder` and `page`. The helpers read these when they are called, so `start` has
 * to run before them, and after a restart it is enough to assign the new values. `drag` leaves the
 * mouse button down, which lets a test look at the drop line before it lets go. The context menu,
 * the closing question and the import are windows of their own, fetched by name from
 * `application`.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { TabKind, TaskGroup, WorkspaceRecord, WorkspaceTab } from '../src/shared/workspace-record.ts'
import { accessibilityFaults } from './support/accessibility.ts'
import type { Application } from './support/application.ts'
import { shareApplication } from './support/shared-application.ts'

/** The sidebar's Tasks, arranged with a real pointer and a real keyboard. */

const shared = shareApplication()
let application: Application
let folder: string
let page: Page

const row = (name: string) => page.getByRole('treeitem', { exact: true, name })
const titles = () =>
  page.getByRole('treeitem').evaluateAll(rows => rows.map(item => item.getAttribute('aria-label')))
const record = (root = folder): WorkspaceRecord =>
  JSON.parse(readFileSync(path.join(root, '.corvana/workspace.json'), 'utf8'))
const contextMenu = () => application.window('native-workspace-context-menu')

/**
 * The id is the kind and the title, stripped of all but word characters: `Old 20` becomes
 * `canvas-Old20`. A title in Arabic letters alone would end as `none`, so several of that sort
 * need an `id` in `more`, which is spread last and wins.
 */
function task(kind: TabKind, title: string, more: Partial<WorkspaceTab> = {}): WorkspaceTab {
  return { id: `${kind}-${title.replace(/\W/g, '') || 'none'}`, kind, title, ...more }
}

/** Opens a project with these Tasks, in the order of the list, groups first. */
async function start(tabs: WorkspaceTab[], groups: TaskGroup[] = []): Promise<void> {
  ;({ application, folder, page } = await shared.open({ groups, tabs }))
}

/** Presses on a row and moves over another one, `at` being 0 at its top edge and 1 at its bottom edge. */
async function drag(name: string, over: string, at: number): Promise<void> {
  // Rows that have just moved take a moment to stand still.
  await row(name).hover()
  const [from, to] = [await row(name).boundingBox(), await row(over).boundingBox()]
  await page.mouse.move(from!.x + 60, from!.y + from!.height / 2)
  // The button is still down on return, and the caller ends the drag by letting go or by Escape.
  // The twelve pixels that follow make it a drag, which the five of a shaking hand further down
  // must not.
  await page.mouse.down()
  await page.mouse.move(from!.x + 60, from!.y + from!.height / 2 + 12)
  await page.mouse.move(to!.x + 70, to!.y + to!.height * at)
  // Near its edges the list scrolls by itself, as far as it can.
  await page.waitForFunction(async () => {
    // The rows count as still when their top edge is the same two frames later. While the list
    // scrolls, the line and the rows would be measured at places that no longer hold when the
    // button is let go.
    const topOfRows = () => document.querySelector('[role=treeitem]')!.getBoundingClientRect().top
    const before = topOfRows()
    await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))
    return topOfRows() === before
  })
}

/** The visible titles with the dragged one where the line is. */
async function orderByLine(dragged: string): Promise<(string | null)[]> {
  // Counts the other rows whose middle lies above the line, and puts the dragged title in at that
  // index. With A held under C in A, B, C, D these are B and C, so A goes to index 2: B, C, A, D.
  // It needs a line on the screen, so it has to be called before the button is let go.
  return page.evaluate(name => {
    const line = document.querySelector('[data-task-drop-target=ordered]')!.getBoundingClientRect()
    const rows = [...document.querySelectorAll('[role=treeitem]')]
    const place = rows.filter(item => {
      const { height, top } = item.getBoundingClientRect()
      return item.ariaLabel !== name && top + height / 2 < line.top
    }).length
    return rows
      .map(item => item.ariaLabel)
      .filter(title => title !== name)
      .toSpliced(place, 0, name)
  }, dragged)
}

test('what is dragged lands where the line shows', async () => {
  const [a, b, c, d] = ['A', 'B', 'C', 'D'].map(title => task('canvas', title))
  const grouped = ['E', 'F'].map(title => task('canvas', title))
  const others = Array.from({ length: 30 }, (_, index) => task('canvas', `Old ${index}`))
  await start(
    [a!, b!, c!, d!, ...grouped, ...others],
    [
      { id: 'open', tabIds: grouped.map(({ id }) => id), title: 'Open' },
      { id: 'other', tabIds: [], title: 'Other' },
    ],
  )
  await row('Open').click()
  // Two groups, four single Tasks and thirty old ones make 36; opening the group adds E and F.
  await expect.poll(titles).toHaveLength(38)

  await drag('A', 'C', 0.8)
  await page.mouse.up()
  await expect.poll(async () => (await titles()).slice(4, 8)).toEqual(['B', 'C', 'A', 'D'])

  // Around an open group, into it, out of it, and in the part of the list that has to be scrolled to.
  const drops: [dragged: string, over: string, at: number][] = [
    ['D', 'Open', 0.1],
    ['B', 'Open', 0.9],
    ['A', 'E', 0.2],
    ['F', 'Other', 0.1],
    ['Old 20', 'Old 22', 0.9],
    ['Other', 'D', 0.2],
    ['E', 'C', 0.4],
  ]
  // Each drop starts from the order that the one before it left, so the list of drops can't be
  // shuffled: B goes into the open group first, and A is then put between B and E. The expected
  // order is read while the button is held, as it depends on the line.
  for (const [dragged, over, at] of drops) {
    await row(dragged).scrollIntoViewIfNeeded()
    await drag(dragged, over, at)
    const expected = await orderByLine(dragged)
    await page.mouse.up()
    await expect.poll(titles, { message: `${dragged} over ${over}` }).toEqual(expected)
  }

  const before = await titles()
  // A hand that shakes while it clicks drags nothing.
  const place = (await row('C').boundingBox())!
  await page.mouse.move(place.x + 60, place.y + 10)
  await page.mouse.down()
  await page.mouse.move(place.x + 60, place.y + 15)
  expect(await page.locator('[data-sidebar-tree-drag-preview]').count()).toBe(0)
  await page.mouse.up()
  // Escape ends a drag, and letting go afterwards clicks nothing.
  const shown = () => page.locator('[role=treeitem][aria-current=page]').getAttribute('aria-label')
  // Letting go over B could count as a click and show that Task. If the shown one is the same
  // afterwards, ending the drag by Escape has used up the click as well.
  const wasShown = await shown()
  await drag('B', 'B', 0.9)
  await page.keyboard.press('Escape')
  await page.mouse.up()
  expect(await shown()).toBe(wasShown)
  // Groups don't go into groups.
  await drag('Open', 'Other', 0.5)
  expect(await page.locator('[data-task-drop-target]').count()).toBe(0)
  await page.mouse.up()
  expect(await titles()).toEqual(before)

  // The middle of a group's row means into the group, where its upper edge meant in front of it.
  await drag('C', 'Other', 0.5)
  await expect.poll(() => row('Other').getAttribute('data-task-drop-target')).toBe('direct')
  // Its text is white now, so without the fill the row would seem to vanish.
  await expect
    .poll(() => row('Other').evaluate(item => getComputedStyle(item).backgroundColor))
    .not.toMatch(/, 0\)$/)
  await page.mouse.up()
  await expect.poll(() => record().groups?.find(({ id }) => id === 'other')?.tabIds).toEqual([c!.id])

  // Other is folded here, so C isn't among these titles. The click of the shaking hand has made C
  // the shown Task, and after the restart its group is unfolded, so C is put in behind Other for
  // the comparison. The group Open comes back folded and needs a click.
  const last = await titles()
  ;({ application, page } = await shared.startAgain())
  await row('Open').click()
  // The group of the shown Task is open.
  await expect.poll(titles).toEqual(last.flatMap(title => (title === 'Other' ? ['Other', 'C'] : title)))
})

test('a menu acts on what was chosen, and a pinned Task can be unpinned', async () => {
  await start([
    task('canvas', 'Sketch'),
    task('browser', 'News', { url: 'https://example.com/' }),
    task('agent', 'Chat'),
    task('canvas', 'Plan', { pinned: true }),
  ])
  await row('Sketch').click()
  await row('News').click({ modifiers: ['Control'] })
  // A right click on a row that belongs to the choice keeps the whole choice, so both Tasks go
  // into the group. On a row outside it, as with Chat below, the menu is for that row.
  await row('News').click({ button: 'right' })
  const menu = await contextMenu()
  await menu.getByRole('menuitem', { name: 'New Group' }).click()
  const name = page.getByRole('textbox', { name: 'Rename New Group 1' })
  await expect.poll(() => name.evaluate(field => field === document.activeElement)).toBe(true)
  await page.keyboard.type('Ideas')
  await page.keyboard.press('Enter')
  await expect.poll(titles).toEqual(['Plan', 'Ideas', 'Sketch', 'News', 'Chat'])
  await expect.poll(() => row('Ideas').evaluate(group => group === document.activeElement)).toBe(true)
  const chosen = () =>
    page.locator('[role=treeitem][aria-selected=true]').evaluateAll(all => all.map(row => row.ariaLabel))
  expect(await chosen()).toEqual(['Ideas'])

  // Another row's menu is about that row alone; what was chosen comes back afterwards.
  await row('Sketch').click()
  await row('News').click({ modifiers: ['Control'] })
  await row('Chat').click({ button: 'right' })
  await expect.poll(() => menu.getByRole('menuitem').allInnerTexts()).toEqual(['Pin', 'Rename', 'Archive'])
  await expect.poll(chosen).toEqual(['Chat'])
  // The menu is a window with a keyboard of its own, so Escape has to be pressed there and not on
  // `page`.
  await menu.keyboard.press('Escape')
  await expect.poll(chosen).toEqual(['Sketch', 'News'])

  await row('Plan').hover()
  await page.getByRole('button', { name: 'Unpin Plan' }).click()
  await expect.poll(titles).toEqual(['Ideas', 'Sketch', 'News', 'Chat', 'Plan'])
  await drag('Ideas', 'Plan', 0.9)
  await page.mouse.up()
  await row('Chat').click({ button: 'right' })
  await menu.getByRole('menuitem', { name: 'Pin' }).click()
  await expect.poll(titles).toEqual(['Chat', 'Plan', 'Ideas', 'Sketch', 'News'])
  // Onto the header: in front of the other pinned ones, also while they are folded away.
  await page.getByRole('button', { name: 'Collapse Pinned' }).click()
  await row('Ideas').hover()
  const [from, header] = await Promise.all([
    row('Ideas').boundingBox(),
    page.getByRole('button', { name: 'Expand Pinned' }).boundingBox(),
  ])
  // `drag` goes from row to row and the header isn't one, so the movement is spelled out here. The
  // first twenty pixels upwards begin the drag.
  await page.mouse.move(from!.x + 60, from!.y + 10)
  await page.mouse.down()
  await page.mouse.move(from!.x + 60, from!.y - 10)
  await page.mouse.move(header!.x + 20, header!.y + 10)
  await page.mouse.up()
  await expect.poll(titles).toEqual(['Ideas', 'Sketch', 'News', 'Chat', 'Plan'])
})

test('an archived chat comes back from the Archive to its place, with its messages', async () => {
  const chat = task('agent', 'Second')
  await start([task('canvas', 'First'), chat, task('canvas', 'Third')])
  const time = '2026-01-01T00:00:00.000Z'
  const conversations = path.join(folder, '.corvana/sessions/conversations')
  // The conversation of a Task has the Task's id with `agent-` in front, so `agent-Second` belongs
  // to `agent-agent-Second.json`. Its title, The key, differs from that of the Task, and it is the
  // one that the Archive shows.
  const file = path.join(conversations, `agent-${chat.id}.json`)
  const messages = [
    { content: 'Where is the key?', role: 'user' },
    { content: 'Under the mat.', role: 'assistant' },
  ]
  const conversation = { createdAt: time, id: `agent-${chat.id}`, messages, revision: 1, title: 'The key' }
  mkdirSync(conversations, { recursive: true })
  writeFileSync(file, JSON.stringify({ ...conversation, updatedAt: time }))

  await row('Second').click({ button: 'right' })
  await (await contextMenu()).getByRole('menuitem', { name: 'Archive' }).click()
  await expect.poll(titles).toEqual(['First', 'Third'])

  // Another project, whose chats can't be read.
  const broken = await addWorkspace('borealis')
  // The window goes back to atlas before the other project is damaged, so it is the Archive that
  // comes upon the damage. The alert about it must not keep the chats of atlas from being listed
  // and restored.
  await chooseWorkspace('atlas')
  for (const name of ['project.json', 'project.copy.json'])
    writeFileSync(path.join(broken, '.corvana', name), 'damaged')

  await page.getByRole('button', { name: '打开设置' }).click()
  await page.getByRole('button', { exact: true, name: 'Archive' }).click()
  await page.getByRole('alert').getByText('Archive could not be loaded. Try again shortly.').waitFor()
  const archive = page.getByRole('region', { name: 'atlas' })
  await archive.getByText('The key').waitFor()
  await archive.getByRole('button', { name: 'Restore' }).click()
  await page.getByText('Restored The key.').waitFor()
  await page.getByRole('button', { name: 'Back to app' }).click()
  await expect.poll(titles).toEqual(['First', 'Second', 'Third'])
  await row('Second').click()
  await page.getByRole('log').getByText('Under the mat.').waitFor()
  expect(JSON.parse(readFileSync(file, 'utf8')).messages).toMatchObject(messages)
})

/** Opens a folder beside the project as another workspace. */
async function addWorkspace(name: string): Promise<string> {
  const root = path.join(folder, '..', name)
  mkdirSync(root)
  // The system's dialog can't be worked from the page, so Electron's `dialog` is made to answer
  // with the new folder. On return the window is in the new workspace; a test that needs the first
  // one goes back with `chooseWorkspace('atlas')`.
  await application.main(({ dialog }, chosen) => {
    dialog.showOpenDialog = async () => ({ canceled: false, filePaths: [chosen] })
  }, root)
  await page.getByRole('button', { name: /^切换工作区/ }).click()
  await page.getByRole('menuitem', { name: 'New workspace' }).click()
  const dialog = await application.window('native-new-workspace-dialog')
  await dialog.getByRole('button', { name: 'Add folder' }).click()
  await dialog.getByText('Your work will live in').waitFor()
  await dialog.getByRole('button', { name: 'Create workspace' }).click()
  await page.getByRole('button', { name: `切换工作区：${name}` }).waitFor()
  return root
}

async function chooseWorkspace(name: string): Promise<void> {
  await page.getByRole('button', { name: /^切换工作区/ }).click()
  await page.getByRole('menuitem', { name }).click()
  await page.getByRole('button', { name: `切换工作区：${name}` }).waitFor()
}

test('a workspace can be renamed, and removed without its folder', async () => {
  await start([])
  const other = await addWorkspace('borealis')
  await page.getByRole('button', { name: /^切换工作区/ }).dblclick()
  await page.getByRole('textbox', { name: '重命名项目' }).fill('  Northern lights ')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: '切换工作区：Northern lights' }).waitFor()

  await chooseWorkspace('atlas')
  await page.getByRole('button', { name: /^切换工作区/ }).click()
  await page.getByRole('menuitem', { name: 'Northern lights' }).hover()
  await page.getByRole('button', { name: '删除项目 Northern lights' }).click()
  await page.getByRole('button', { name: 'Remove workspace' }).click()
  await page.getByRole('button', { name: /^切换工作区/ }).click()
  // A menu that hasn't opened yet would show no Northern lights either. Waiting for atlas makes
  // sure that the count below is taken in an open menu.
  await page.getByRole('menuitem', { name: 'atlas' }).waitFor()
  await expect.poll(() => page.getByRole('menuitem', { name: 'Northern lights' }).count()).toBe(0)
  expect(existsSync(path.join(other, '.corvana/project.json'))).toBe(true)
})

test('every title keeps its row, and the keyboard reaches everything', async () => {
  const long = 'Everything that there is to say about the launch of the product in the next spring'
  const group = { id: 'g', tabIds: ['canvas-Inner'], title: long }
  const named = [long, '', 'مذكرة عن الرحلة القادمة إلى القاهرة مع جميع التفاصيل المهمة', '🚀 Party 🎉']
  await start(
    [
      ...named.map((title, index) => task('canvas', title, { id: `canvas-${index}` })),
      task('canvas', 'Inner'),
    ],
    [group],
  )
  await expect.poll(async () => (await titles()).slice(1)).toEqual([long, 'Untitled', named[2], named[3]])
  // Takes the row's own height and the full height of what its parts contain, also where that is
  // cut off. A title that wraps, or a script that needs more room, would give more than 32 for its
  // row.
  const heights = await page
    .getByRole('treeitem')
    .evaluateAll(rows =>
      rows.map(({ children, clientHeight }) =>
        Math.max(clientHeight, ...[...children].map(part => part.scrollHeight)),
      ),
    )
  expect(heights).toEqual(heights.map(() => 32))

  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel)
  await page.getByRole('treeitem').first().focus()
  // The first Right unfolds the group, the second goes on to Inner, its first Task, and Left
  // returns to the group. End then jumps to the last row.
  await page.keyboard.press('ArrowRight')
  await row('Inner').waitFor()
  await page.keyboard.press('ArrowRight')
  await expect.poll(focused).toBe('Inner')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('End')
  await expect.poll(focused).toBe('🚀 Party 🎉')
  await page.keyboard.press('Enter')
  // A canvas that opens leaves the keyboard to the list.
  await page.locator('section:not([inert]) .tl-container').waitFor()
  await row('🚀 Party 🎉').focus()
  await page.keyboard.press('F2')
  // It takes the keyboard a moment after it is there.
  await page
    .getByRole('textbox', { name: /^Rename/ })
    .and(page.locator(':focus'))
    .waitFor()
  await page.keyboard.type('Party')
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('Party')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Shift+ArrowUp')
  const selected = page.locator('[role=treeitem][aria-selected=true]')
  await expect.poll(() => selected.count()).toBe(2)

  expect(await accessibilityFaults(page, '[data-sidebar-section-panel=tasks]')).toEqual([])

  await row('Party').focus()
  await page.keyboard.press('Delete')
  const question = await application.window('native-workspace-close-dialog')
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect.poll(titles).not.toContain('Party')
  // The next row can be deleted at once.
  await expect.poll(() => page.evaluate(() => document.activeElement?.role)).toBe('treeitem')
})

/** Drops files from outside at the edge between two rows, as the system would. */
async function dropFiles(files: string[], above: string): Promise<void> {
  // A drag from the system can't be made with the page's mouse, so real files are loaded through a
  // file input and copied into a `DataTransfer`. The point that is aimed at lies one pixel below
  // the row called `above`.
  await page.evaluate(() => {
    const input = Object.assign(document.createElement('input'), {
      id: 'dropped',
      multiple: true,
      type: 'file',
    })
    document.body.append(input)
  })
  await page.setInputFiles('#dropped', files)
  const { height, x, y } = (await row(above).boundingBox())!
  const place = { clientX: x + 70, clientY: y + height + 1 }
  await page.evaluate(({ clientX, clientY }) => {
    const input = document.querySelector<HTMLInputElement>('#dropped')!
    const dataTransfer = new DataTransfer()
    for (const file of input.files!) dataTransfer.items.add(file)
    // Taken out before the point is looked up, so that the input can't be what lies there, and its
    // id is free for the next drop.
    input.remove()
    const target = document.elementFromPoint(clientX, clientY)!
    for (const type of ['dragover', 'drop'])
      target.dispatchEvent(
        new DragEvent(type, { bubbles: true, cancelable: true, clientX, clientY, dataTransfer }),
      )
  }, place)
}

test('files from outside become Tasks where they are dropped, all or none', async () => {
  await start([task('canvas', 'First'), task('canvas', 'Last')])
  const outside = path.join(folder, '../outside')
  mkdirSync(outside)
  const file = (name: string, content: Buffer | string) => {
    writeFileSync(path.join(outside, name), content)
    return path.join(outside, name)
  }
  // The signature of a PNG with some text behind it. `latin1` writes the first character as one
  // byte, where UTF-8 would make it two and spoil the signature.
  const picture = (text: string) => Buffer.from(`\x89PNG\r\n\x1a\n${text}`, 'latin1')
  const objects = () => {
    const assets = path.join(folder, '.corvana/assets')
    return existsSync(assets)
      ? readdirSync(assets, { recursive: true }).filter(name => /sha256-/.test(String(name)))
      : []
  }
  const note = file('Plan.md', '# Plan\n\nShip it.\n')

  const questions = () =>
    application.main(({ dialog }) => {
      // The count lives on the global object of the main process and so outlasts a call. The first
      // call also puts the replacement in place and has to come before the drop. A count may
      // already be there from earlier, hence the comparison with `before`.
      const scope = globalThis as unknown as { questions?: number }
      dialog.showMessageBox = async () => {
        scope.questions = (scope.questions ?? 0) + 1
        return { checkboxChecked: false, response: 0 }
      }
      return scope.questions ?? 0
    })
  const before = await questions()
  // The `.docx` holds plain text and can't be read as a document. It comes last, so the picture
  // and the note in front of it have to be taken back as well.
  await dropFiles([file('lost.png', picture('lost')), note, file('broken.docx', 'text')], 'First')
  // It is told once everything has been taken back.
  await expect.poll(questions).toBe(before + 1)
  expect(await titles()).toEqual(['First', 'Last'])
  expect(objects()).toEqual([])

  await dropFiles([file('photo.png', picture('photo')), note], 'First')
  await expect.poll(titles).toEqual(['First', 'photo.png', 'Plan', 'Last'])
  await row('Plan').click()
  await page.getByText('Ship it.').waitFor()
  await expect.poll(() => record().tabs).toHaveLength(4)
  expect(objects()).toHaveLength(1)

  // The import window takes files from anywhere as well.
  await page.getByRole('button', { name: 'Create New' }).click()
  await page.getByRole('menuitem', { name: 'Import file' }).click()
  const dialog = await application.window('native-import-file-dialog')
  await dialog.getByRole('button', { name: 'Import from Another Location' }).waitFor()
  await dialog.setInputFiles('input[type=file]', file('Notes.md', '# Notes\n'))
  await expect.poll(titles).toEqual(['Notes', 'First', 'photo.png', 'Plan', 'Last'])
})
