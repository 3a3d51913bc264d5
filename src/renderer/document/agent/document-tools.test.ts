import { afterEach, expect, test, vi } from 'vitest'
import type { MessageArtifact } from '../../../shared/conversation.ts'
import type { WorkspaceTab } from '../../../shared/workspace-record.ts'
import type { ToolCallOptions } from '../../tools/tool-executor.ts'
import { DocumentSession } from '../document-session.ts'
import { documentBridge } from './document-tools.ts'

let close = () => {}
afterEach(() => {
  close()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** An open document with an agent at work on it. */
async function open(stored: string, tab: Partial<WorkspaceTab> = {}) {
  const store = { text: stored }
  const session = new DocumentSession(
    { id: 'note', kind: 'document', projectId: 'p', title: 'Untitled', ...tab },
    {
      store: {
        read: async () => ({ text: store.text }),
        write: async (_, markdown) => {
          store.text = markdown
          return undefined
        },
      },
    },
  )
  // Only what is shown can be taken back.
  session.editor.mount(document.createElement('div'))
  close = session.resource.connect()
  await vi.waitFor(() => expect(session.isOpen).toBe(true))
  const { editor } = session
  const bridge = documentBridge(session)
  const startRun = () => {
    const execute = bridge.createRunToolExecutor()
    const signal = new AbortController().signal
    return async (name: string, args: object = {}, options: Partial<ToolCallOptions> = {}) =>
      execute(name, args, { conversationArtifacts: [], runId: 'run', signal, ...options })
  }
  const read = () => editor.document.map(({ content }) => textOf(content))
  return { editor, read, run: startRun(), session, startRun, store }
}

function textOf(content: unknown): string {
  return Array.isArray(content) ? content.map(({ text }) => text).join('') : ''
}

const README = [
  '---\nowner: me\n---\n\n# Atlas\n\nOne paragraph that\nwas wrapped by hand.\n\n* starred\n* list\n',
  '\n<!-- a remark -->\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\nThe end.\n',
].join('')

test('an agent’s text is shown, stored and taken back with one undo, as it was written', async () => {
  const { editor, read, run, session, store } = await open(README, { filePath: '/p/README.md' })
  const untouched = editor.document.at(-1)
  const markdown = '# Other\n\nOne paragraph that says more.\n\n* list\n\nThe end.'
  const result = await run('blocknote_update_document', { markdown })
  expect(result).toMatchObject({ data: { id: 'note', title: 'Atlas' }, success: true })
  expect(read()).toEqual(['Atlas', 'One paragraph that says more.', 'list', 'The end.'])
  expect(editor.document.at(-1)).toBe(untouched)
  expect(store.text).toBe('# Atlas\n\nOne paragraph that says more.\n\n* list\n\nThe end.\n')

  editor.undo()
  await session.resource.save()
  expect(store.text).toBe(README)
  editor.redo()
  await session.resource.save()
  expect(store.text).toBe('# Atlas\n\nOne paragraph that says more.\n\n* list\n\nThe end.\n')
})

test('what the user types beside an agent stays, and each takes back what is his', async () => {
  const { editor, read, run, store } = await open('# Plan\n\nmine\n\ntheirs\n')
  const [, mine, theirs] = editor.document
  editor.setTextCursorPosition(mine!, 'end')
  editor.insertInlineContent(' a')
  const { from } = editor.prosemirrorState.selection
  await run('blocknote_update_block', { blockId: theirs!.id, content: 'changed' })
  await run('blocknote_append_markdown', { markdown: '## Costs\n\nNone' })
  expect(editor.prosemirrorState.selection.from).toBe(from)
  editor.insertInlineContent('b')
  expect(read()).toEqual(['Plan', 'mine ab', 'changed', 'Costs', 'None'])
  expect(store.text).toBe('# Plan\n\nmine a\n\nchanged\n\n## Costs\n\nNone\n')
  editor.undo()
  expect(read()).toEqual(['Plan', 'mine a', 'changed', 'Costs', 'None'])
  editor.undo()
  editor.undo()
  expect(read()).toEqual(['Plan', 'mine a', 'theirs'])
})

test.each([
  ['# \n', 'Untitled', ['Plan', 'Words']],
  ['# Notes\n', 'Notes', ['Notes', 'Plan', 'Words']],
])('text for %j under the name %s', async (stored, title, expected) => {
  const { read, run } = await open(stored, { title })
  await run('blocknote_append_markdown', { markdown: '# Plan\n\nWords' })
  expect(read()).toEqual(expected)
})

test('a text without a title gets the agent’s, and keeps its file’s name', async () => {
  const { editor, run, session, store } = await open('Just words\n', { filePath: '/p/log.md' })
  await run('blocknote_update_document', { markdown: '# Log\n\nWords\n' })
  expect(store.text).toBe('# Log\n\nWords\n')
  expect(session.title).toMatchObject({ isPending: false, namesTask: false })
  editor.undo()
  await session.resource.save()
  expect(store.text).toBe('Just words\n')
})

test('what no block shows is changed and taken back, too', async () => {
  const { editor, run, session, store } = await open('---\na: 1\n---\n\n# Plan\n\nWords\n')
  const [title, words] = editor.document
  await run('blocknote_update_document', { markdown: '---\na: 2\n---\n\n# Plan\n\nWords\n' })
  expect(store.text).toBe('---\na: 2\n---\n\n# Plan\n\nWords\n')
  expect(editor.document).toEqual([title, words])
  editor.undo()
  await session.resource.save()
  expect(store.text).toBe('---\na: 1\n---\n\n# Plan\n\nWords\n')
})

test('after a failed change a run only reads', async () => {
  const { read, run, startRun } = await open('# Plan\n\nWords\n')
  const insert = { block: { content: 'X', type: 'paragraph' } }
  const failed = await run('blocknote_update_block', { block: {}, content: 'X', index: 1 })
  expect(failed).toEqual({ message: 'Give block or content, not both.', success: false })
  expect(await run('blocknote_insert_block', insert)).toMatchObject({
    message: expect.stringContaining('A preceding document operation failed.'),
    success: false,
  })
  expect(await run('blocknote_get_document')).toMatchObject({ data: { markdown: '# Plan\n\nWords\n' } })
  expect(await startRun()('blocknote_insert_block', insert)).toMatchObject({ success: true })
  expect(read()).toEqual(['Plan', 'Words', 'X'])
})

test('the picture that was made last goes into the document', async () => {
  const { editor, startRun } = await open('# Plan\n')
  const picture = { assetRef: 'sha256-1', fileName: 'sea.png', id: 'a', kind: 'image' } as MessageArtifact
  const insert = (artifactRef: string, conversationArtifacts: MessageArtifact[]) =>
    startRun()('blocknote_insert_asset', { artifactRef }, { conversationArtifacts })
  expect(await insert('latest', [])).toMatchObject({ success: false })
  expect(await insert('latest', [{ ...picture, kind: 'pdf' as never }])).toMatchObject({ success: false })
  expect(await insert('latest', [{ ...picture, assetRef: 'sha256-0' }, picture])).toMatchObject({
    success: true,
  })
  expect(editor.document.at(-1)).toMatchObject({
    props: { name: 'sea.png', url: 'asset:sha256-1' },
    type: 'image',
  })
})

test('a table in the document is changed in its block', async () => {
  const { editor, run, startRun } = await open('# Plan\n')
  await run('blocknote_insert_block', { block: { columns: [{ name: 'Name' }], type: 'multiTable' } })
  const { id } = editor.document.at(-1)!
  const args = { rows: [{ Name: 'Anna' }] }
  expect(await run('multitable_add_rows', { ...args, blockId: id })).toMatchObject({
    data: { createdRowIds: [expect.any(String)] },
    success: true,
  })
  expect(editor.document.at(-1)).toMatchObject({ id, props: { document: expect.stringContaining('Anna') } })
  expect(await startRun()('multitable_add_rows', args)).toMatchObject({ success: false })
})

test('a closed document takes no more changes', async () => {
  const { run, store } = await open('# Plan\n')
  const call = run('blocknote_append_markdown', { markdown: 'Words' })
  close()
  close = () => {}
  expect(await call).toEqual({
    message: 'Tool execution was cancelled because this document tab is no longer active.',
    success: false,
  })
  expect(store.text).toBe('# Plan\n')
  expect(await run('blocknote_list_blocks', { shapeId: 'other' })).toMatchObject({
    message: 'The current document tab does not match resource other.',
  })
})

test('a new text of an agent leaves the sentence whole that the user is writing', async () => {
  const text = '# Plan\n\nOne.\n\nTwo.\n\nThree.\n'
  const { editor, read, run, session, startRun, store } = await open(text)
  const type = (place: number, words: string) => {
    editor.setTextCursorPosition(editor.document[place]!, 'end')
    editor.insertInlineContent(words)
  }
  const markdown = '# Plan\n\nFirst.\n\nSecond.\n\nThird.\n\nLast.'
  type(2, ' And I')
  await run('blocknote_update_document', { markdown })
  editor.insertInlineContent(' go on')
  expect(read()).toEqual(['Plan', 'First.', 'Second.', 'Two. And I go on', 'Third.', 'Last.'])
  editor.undo()
  editor.undo()
  await session.resource.save()
  expect(store.text).toBe(text.replace('Two.', 'Two. And I'))

  // What it has read by then it replaces, and what it says itself isn't there twice.
  await run('blocknote_get_document')
  type(3, ' Mine')
  await run('blocknote_update_document', { markdown: '# Plan\n\nAll.\n\nThree. Mine' })
  expect(read()).toEqual(['Plan', 'All.', 'Three. Mine'])
  await startRun()('blocknote_update_document', { markdown: '# Plan\n\nNew.' })
  expect(read()).toEqual(['Plan', 'New.'])
})

test('an agent that writes a note back has changed what it read, not what the user has made of it since', async () => {
  const text = '# Plan\n\n| a | b |\n| --- | --- |\n| One | Two |\n\nThree.\n\nFour.\n'
  const { editor, run, store } = await open(text)
  await run('blocknote_get_document')
  await run('blocknote_append_markdown', { markdown: 'Five.' })
  editor.setTextCursorPosition(editor.document[2]!, 'end')
  editor.insertInlineContent(' Mine')
  const changed = `${text.replace('Two', 'Second').replace('Four.', 'Fourth.')}\nFive.\n`
  await run('blocknote_update_document', { markdown: changed })
  expect(store.text).toBe(changed.replace('Three.', 'Three. Mine'))
  // What it has written it knows.
  await run('blocknote_update_document', { markdown: changed.replace('Five.', 'Fifth.') })
  expect(store.text).toBe(changed.replace('Three.', 'Three. Mine').replace('Five.', 'Fifth.'))
})

test('who takes back an agent’s text and asks for another one gets that, and keeps his own words', async () => {
  const { editor, run, session, startRun, store } = await open('# Plan\n\nBy bus.\n\nTwo of us.\n')
  await run('blocknote_get_document')
  await run('blocknote_update_document', {
    markdown: '# Plan\n\n## Travel\n\nAll go by train.\n\nTwo of us.',
  })
  editor.undo()
  const later = startRun()
  const update = async (markdown: string) => {
    await later('blocknote_update_document', { markdown }, { runId: 'later' })
    await session.resource.save()
    return store.text
  }
  const shorter = '# Plan\n\n## Travel\n\nTrain.\n\nTwo of us.\n'
  expect(await update(shorter)).toBe(shorter)
  editor.undo()
  editor.setTextCursorPosition(editor.document[2]!, 'end')
  editor.insertInlineContent(' Mine')
  const longer = '# Plan\n\n## Travel\n\nA night train.\n\nTwo of us.\n'
  expect(await update(longer)).toBe(longer.replace('us.', 'us. Mine'))
  // What was taken out on purpose stays away while the agent only repeats it.
  editor.removeBlocks([editor.document[2]!])
  expect(await update(`${longer}\nThe end.\n`)).toBe('# Plan\n\n## Travel\n\nTwo of us. Mine\n\nThe end.\n')
})

test('a line that the user corrects stands below the title of a text that takes the place of all', async () => {
  const { editor, read, run } = await open('# Plan\n\nOne.\n\nTwo.\n')
  await run('blocknote_get_document')
  editor.setTextCursorPosition(editor.document[1]!, 'end')
  editor.insertInlineContent(' Mine')
  const markdown = '# Journey\n\nOther words.\n\nMany of them.\n'
  const { message } = await run('blocknote_update_document', { markdown, title: 'Journey' })
  expect(read()).toEqual(['Journey', 'One. Mine', 'Other words.', 'Many of them.'])
  expect(message).toContain('stay as the user has them')
})

test('a sentence stands once in which the user writes while the agent’s text for it is being read', async () => {
  const { editor, run, store } = await open('# Plan\n\nOne two.\n\nThree.\n')
  await run('blocknote_get_document')
  editor.setTextCursorPosition(editor.document[1]!, 'end')
  let isTyped = false
  vi.stubGlobal('requestIdleCallback', (goOn: () => void) => {
    if (!isTyped) editor.insertInlineContent(' Mine')
    isTyped = true
    goOn()
  })
  await run('blocknote_update_document', { markdown: '# Plan\n\nOne and two.\n\nThree.\n' })
  expect(store.text).toBe('# Plan\n\nOne two. Mine\n\nThree.\n')
})

test.each(['start', 'end'] as const)(
  'a line is the user’s or the agent’s, never both mixed: %s',
  async place => {
    const { editor, read, run } = await open('# Plan\n\nOld opening.\n\nLast.\n')
    await run('blocknote_get_document')
    editor.setTextCursorPosition(editor.document[1]!, place)
    editor.insertInlineContent('Mine')
    const markdown = '# Plan\n\nGreen opening.\n\nThe last.\n'
    const { message } = await run('blocknote_update_document', { markdown })
    const line = place === 'start' ? 'MineOld opening.' : 'Old opening.Mine'
    expect(read()).toEqual(['Plan', line, 'The last.'])
    expect(message).toContain('stay as the user has them')
  },
)

test('what the user writes in a block stays when an agent changes or deletes that block', async () => {
  const { editor, read, run } = await open('# Plan\n\nOne.\n\nTwo.\n')
  const [, one, two] = editor.document
  const type = (words: string) => editor.insertInlineContent(words)
  editor.setTextCursorPosition(one!, 'end')
  type(' And')
  await run('blocknote_update_block', { blockId: one!.id, content: 'First.' })
  type(' I')
  await run('blocknote_update_block', { blockId: one!.id, content: 'First of all.' })
  type(' go on')
  expect(read()).toEqual(['Plan', 'First of all.', 'One. And I go on', 'Two.'])
  const { id } = editor.getTextCursorPosition().block
  const task = { checked: true, content: 'One. And I go on', type: 'checkListItem' }
  await run('blocknote_update_block', { block: task, blockId: id })
  expect(read()).toEqual(['Plan', 'First of all.', 'One. And I go on', 'Two.'])
  editor.setTextCursorPosition(two!, 'end')
  type(' Mine')
  const deleted = await run('blocknote_delete_blocks', { blockIds: [one!.id, two!.id] })
  expect(deleted.message).toContain('The user has written there')
  expect(read()).toEqual(['Plan', 'One. And I go on', 'Two. Mine'])
  await run('blocknote_get_document')
  await run('blocknote_delete_blocks', { indices: [1, 2] })
  expect(read()).toEqual(['Plan'])
})

test.each([
  ['a paragraph', 4, '', ['Written anew', '']],
  ['a paragraph', 4, 'mine', ['Written anew', 'mine a sentence']],
  ['a paragraph', 15, 'mine', ['Written anew', 'mine']],
  ['the document', 4, '', ['Written anew']],
  ['the document', 15, '', ['Written anew', '']],
])('who presses Enter while an agent writes %s, at %i, and types “%s” gets no old copy', async (...args) => {
  const [what, place, typed, expected] = args
  const { editor, read, run } = await open('# Plan\n\nHalf a sentence\n\nNext\n')
  await run('blocknote_get_document')
  const { id } = editor.document[1]!
  editor.setTextCursorPosition(id, 'start')
  editor._tiptapEditor.commands.setTextSelection(editor.prosemirrorState.selection.head + place)
  const { prosemirrorView: view } = editor
  view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', { key: 'Enter' })))
  if (typed) editor.insertInlineContent(typed)
  await (what === 'a paragraph'
    ? run('blocknote_update_block', { blockId: id, content: 'Written anew' })
    : run('blocknote_update_document', { markdown: '# Plan\n\nWritten anew\n\nNext\n' }))
  expect(read()).toEqual(['Plan', ...expected, 'Next'])
})

test('an agent goes on where the user has divided the text of a cell', async () => {
  const { editor, read, run } = await open('# Plan\n\nOne.\n\n| ab |\n|---|\n')
  await run('blocknote_get_document')
  const [, one, table] = editor.document
  editor.setTextCursorPosition(table!, 'start')
  editor.transact(transaction => transaction.split(transaction.selection.head + 1))
  await run('blocknote_update_block', { blockId: one!.id, content: 'Two.' })
  expect(read()).toEqual(['Plan', 'Two.', ''])
})
